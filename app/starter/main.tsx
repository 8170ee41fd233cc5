import { createRoot } from 'react-dom/client'
import { limitContent } from '../common/page/contentPolicy'
import '../common/ui/look.css'
import { platform } from '../common/util/platform'
import { BrowserStart } from './browserStart/BrowserStart'
import { WorkerRegistration } from './browserStart/workerRegistration'
import { HostSetup } from './hostSetup/HostSetup'
import { HostController } from './hostSetup/hostController'
import { tabletShell } from './shell'

/** The back key must not lead to a page that only leads on again. */
const openPage = (address: string) => window.location.replace(address)

function hostSetup() {
  const confirm = (question: string) => window.confirm(question)
  return (
    <HostSetup
      controller={new HostController({ storage: window.localStorage, shell: tabletShell, confirm, openPage })}
    />
  )
}

function browserStart() {
  const registration = new WorkerRegistration({
    workers: navigator.serviceWorker,
    isSecure: window.isSecureContext,
    pageStorage: window.sessionStorage,
    isOnline: () => navigator.onLine,
    alert: text => window.alert(text),
    // biome-ignore lint/suspicious/noConsole: whoever looks after an installation finds here why it does not start.
    note: (...parts) => console.info(...parts),
    openPage,
  })
  return <BrowserStart registration={registration} />
}

limitContent('')
const element = document.getElementById('page')
if (element) createRoot(element).render(platform === 'device' ? hostSetup() : browserStart())
