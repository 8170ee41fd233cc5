import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { Button } from '../../common/ui/Button'
import { Dialog } from '../../common/ui/Dialog'
import { BusyPage } from '../../common/ui/Icon'
import { Card } from '../../common/ui/page'
import { SetupFailure } from '../error/SetupFailure'
import { InitSyncController } from './initSyncController'

const Progress = ({ savedEvents, totalEvents }: { savedEvents: number; totalEvents: number }) => (
  <main className="alone">
    <Card>
      <h1>Syncing...</h1>
      <progress aria-label="Syncing..." value={totalEvents ? savedEvents : undefined} max={totalEvents || undefined} />
      <p className="num">
        {savedEvents} out of {totalEvents} events synced...
      </p>
    </Card>
  </main>
)

const Success = ({ onOk }: { onOk: () => void }) => (
  <Dialog
    actions={
      <Button kind="main" onClick={onOk}>
        OK
      </Button>
    }
  >
    <p>Data Sync Complete. Device is ready for use.</p>
  </Dialog>
)

export const InitSync = screen(
  InitSyncController,
  observer(({ controller }: { controller: InitSyncController }) => {
    const { outcome, progress } = controller
    if (outcome === 'complete') return <Success onOk={() => controller.dashboard()} />
    if (outcome === 'notComplete') return <SetupFailure onOk={() => controller.logout()} />
    return progress ? <Progress {...progress} /> : <BusyPage>Offline content is being synced</BusyPage>
  }),
)
