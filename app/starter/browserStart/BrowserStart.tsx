import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Button } from '../../common/ui/Button'
import { BusyPage } from '../../common/ui/Icon'
import { Notice } from '../../common/ui/Notice'
import type { WorkerRegistration } from './workerRegistration'

export const BrowserStart = observer(({ registration }: { registration: WorkerRegistration }) => {
  useEffect(() => void registration.registerServiceWorker(), [registration])
  if (!registration.problem) return <BusyPage>Offline content is being synced</BusyPage>
  return (
    <main className="alone">
      <Notice kind="bad" role="alert">
        {registration.problem}
      </Notice>
      <Button kind="main" onClick={() => window.location.reload()}>
        Try again
      </Button>
    </main>
  )
})
