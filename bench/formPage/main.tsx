import '../../app/common/ui/look.css'
import { createRoot } from 'react-dom/client'
import { Http } from '../../app/common/page/http'
import { Scripts } from '../../app/common/page/scripts'
import { Container, Form } from '../../app/components/zanvik-form-controls/src'
import { largeForm, savedObservations } from './largeForm'

const constants = { hostURL: '' }
const scripts = new Scripts()
const services = { constants, scripts, http: new Http({ constants }) }
const root = createRoot(document.getElementById('page') as HTMLElement)

/** Once what was just changed can be seen. */
const painted = () => new Promise<number>(done => requestAnimationFrame(() => setTimeout(() => done(performance.now()))))

let container: Container | undefined

/** Milliseconds from the press that opens the form until it can be seen. */
async function open(): Promise<number> {
  const start = performance.now()
  container = new Container(services, { metadata: largeForm, observations: savedObservations, patient: { uuid: 'patient' } })
  root.render(<Form container={container} />)
  return (await painted()) - start
}

const close = () => root.render(null)

/** Milliseconds of each key, from its press until its letter can be seen. */
const keys: number[] = []
document.addEventListener('keydown', async ({ timeStamp }) => keys.push((await painted()) - timeStamp), { capture: true })

function getValue(): number {
  const start = performance.now()
  container?.getValue()
  return performance.now() - start
}

Object.assign(window, { measured: { ready: () => scripts.ready(), open, close, keys, getValue } })
