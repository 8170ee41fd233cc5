/*
 * Starts the registration of the worker when the component mounts, and shows a busy page until
 * `problem` is set, then that text with a button that begins anew by loading the page again.
 */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Button } from '../../common/ui/Button'
import { BusyPage } from '../../common/ui/Icon'
import { Outcome } from '../../common/ui/Outcome'
import type { WorkerRegistration } from './workerRegistration'

export const BrowserStart = observer(({ registration }: { registration: WorkerRegistration }) => {
  // `void` drops the promise, since React takes what an effect returns for its cleanup.
  useEffect(() => void registration.registerServiceWorker(), [registration])
  if (!registration.problem) return <BusyPage>Offline content is being synced</BusyPage>
  const retry = (
    <Button kind="main" onClick={() => window.location.reload()}>
      Try again
    </Button>
  )
  return <Outcome kind="bad" text={registration.problem} action={retry} />
})
