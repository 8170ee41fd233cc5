/*
 * Renders a large form with saved answers and puts functions on the window that time it: opening
 * it, seeing a typed letter, and reading its value back. They share one React root, and getValue
 * reads the container that open has created, so open has to come first. Times are in milliseconds.
 */
import '../../../app/common/ui/look.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Http } from '../../../app/common/page/http/http'
import { Scripts } from '../../../app/common/page/scripts/scripts'
import { Container, Form } from '../../../app/components/zanvik-form-controls/src'
import { largeForm, savedObservations } from './largeForm'
import { painted, paintedWith, watchKeys } from './painted'

const constants = { hostURL: '' }
const scripts = new Scripts()
const services = { constants, scripts, http: new Http({ constants }) }
const root = createRoot(document.getElementById('page') as HTMLElement)

let container: Container

const measured = {
  ready: () => Promise.all([scripts.ready(), document.fonts.ready]),
  painted,

  /** From the press that opens the form until the window is full of its fields, and until the last of them stands. */
  async open() {
    const start = performance.now()
    container = new Container(services, {
      metadata: largeForm,
      observations: savedObservations,
      patient: { uuid: 'patient' },
      collapse: false,
    })
    flushSync(() => root.render(<Form container={container} />))
    const shown = await paintedWith(
      fields => (fields.at(-1)?.getBoundingClientRect().bottom ?? 0) >= window.innerHeight,
    )
    // This wait begins when the first has ended and takes at least one more frame, so whole comes
    // out later than shown even if all fields appeared at once. The number of fields has to match
    // exactly.
    const whole = await paintedWith(fields => fields.length === savedObservations.length)
    return { shown: shown - start, whole: whole - start }
  },

  lastKey: watchKeys(),

  getValue() {
    const start = performance.now()
    const { observations } = container.getValue()
    return { time: performance.now() - start, values: observations.map(({ value }) => value) }
  },
}

export type Measured = typeof measured
Object.assign(window, { measured })
