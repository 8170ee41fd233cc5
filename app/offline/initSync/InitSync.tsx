/*
 * Shows how far the first download of a login location has come and how it ended. The controller's
 * outcome and progress choose among four views, and the buttons of the two final ones call back
 * into the controller to open the launcher or log out.
 */
import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Outcome } from '../../common/ui/Outcome'
import { Card } from '../../common/ui/page'
import { SetupFailure } from '../error/SetupFailure'
import { Waiting } from '../Waiting'
import { InitSyncController } from './initSyncController'

/**
 * With totalEvents 0 the bar gets neither value nor max and so runs without a measure; 30 of 120
 * fills a quarter of it.
 */
const Progress = observer(({ savedEvents, totalEvents }: { savedEvents: number; totalEvents: number }) => {
  const translate = useTranslate()
  const title = translate('Syncing...')
  return (
    <main className="alone">
      <Card>
        <h1>{title}</h1>
        <progress aria-label={title} value={totalEvents ? savedEvents : undefined} max={totalEvents || undefined} />
        <p className="num">
          {savedEvents} {translate('out of')} {totalEvents} {translate('events synced...')}
        </p>
        <p className="soft">{translate('FIRST_SYNC_NOTE_KEY')}</p>
      </Card>
    </main>
  )
})

function Success({ onOk }: { onOk: () => void }) {
  const translate = useTranslate()
  const ok = (
    <Button kind="main" onClick={onOk}>
      OK
    </Button>
  )
  return <Outcome kind="good" text={translate('Data Sync Complete. Device is ready for use.')} action={ok} />
}

export const InitSync = screen(
  InitSyncController,
  observer(({ controller }: { controller: InitSyncController }) => {
    const { outcome, progress } = controller
    // The outcome comes first: progress is null both before the figures are shown and after the
    // end, so it could not tell waiting from done.
    if (outcome === 'complete') return <Success onOk={() => controller.dashboard()} />
    if (outcome === 'notComplete') return <SetupFailure onOk={() => controller.logout()} />
    return progress ? <Progress {...progress} /> : <Waiting />
  }),
)
