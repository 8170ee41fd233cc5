import { observer } from 'mobx-react-lite'
import { NotShown } from '../../common/page/load/Loaded'
import type { Load } from '../../common/page/load/load'
import { Card } from '../../common/ui/page'

/** Stands in the place of a screen whose patient could not be read. */
export const NoPatient = observer(({ load }: { load: Pick<Load<unknown>, 'state' | 'run'> }) =>
  load.state === 'shown' || load.state === 'loading' ? null : (
    <main>
      <Card>
        <NotShown state={load.state} notOnDevice="REGISTRATION_PATIENT_NOT_ON_DEVICE_KEY" onRetry={() => load.run()} />
      </Card>
    </main>
  ),
)
