import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Outcome } from '../../common/ui/Outcome'
import { Card } from '../../common/ui/page'
import { SetupFailure } from '../error/SetupFailure'
import { Waiting } from '../Waiting'
import { InitSyncController } from './initSyncController'

const Progress = observer(({ savedEvents, totalEvents }: { savedEvents: number; totalEvents: number }) => (
  <main className="alone">
    <Card>
      <h1>Syncing...</h1>
      <progress aria-label="Syncing..." value={totalEvents ? savedEvents : undefined} max={totalEvents || undefined} />
      <p className="num">
        {savedEvents} out of {totalEvents} events synced...
      </p>
      <p className="soft">{useTranslate()('FIRST_SYNC_NOTE_KEY')}</p>
    </Card>
  </main>
))

function Success({ onOk }: { onOk: () => void }) {
  const ok = (
    <Button kind="main" onClick={onOk}>
      OK
    </Button>
  )
  return <Outcome kind="good" text="Data Sync Complete. Device is ready for use." action={ok} />
}

export const InitSync = screen(
  InitSyncController,
  observer(({ controller }: { controller: InitSyncController }) => {
    const { outcome, progress } = controller
    if (outcome === 'complete') return <Success onOk={() => controller.dashboard()} />
    if (outcome === 'notComplete') return <SetupFailure onOk={() => controller.logout()} />
    return progress ? <Progress {...progress} /> : <Waiting />
  }),
)
