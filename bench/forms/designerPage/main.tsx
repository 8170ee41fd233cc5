import '../../../app/common/ui/look.css'
import '../../../app/forms/renderWithControls'
import '../../../app/forms/formControls'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Builder } from '../../../sandbox/designer/builder'
import { Workbench } from '../../../sandbox/designer/Workbench'
import { largeForm, savedObservations } from '../formPage/largeForm'
import { painted, paintedWith } from '../formPage/painted'

const root = createRoot(document.getElementById('page') as HTMLElement)

let builder: Builder
let lastMove: Promise<number>

document.addEventListener(
  'drop',
  ({ timeStamp }) => {
    // Not before the drag has ended: only then does the control leave its old place.
    const ended = new Promise(done => document.addEventListener('dragend', done, { once: true, capture: true }))
    lastMove = ended.then(painted).then(end => end - timeStamp)
  },
  { capture: true },
)

const measured = {
  ready: () => document.fonts.ready.then(painted),

  /** Until every field of the form stands on the canvas. */
  async open() {
    const start = performance.now()
    builder = new Builder(largeForm)
    flushSync(() => root.render(<Workbench builder={builder} />))
    return (await paintedWith(fields => fields.length === savedObservations.length)) - start
  },

  /** From the last drop until the control can be seen in its new place alone. */
  lastMove: () => lastMove,

  getControls() {
    const start = performance.now()
    const { controls } = builder.write()
    return { time: performance.now() - start, fields: JSON.stringify(controls).split('"obsControl"').length - 1 }
  },
}

export type Measured = typeof measured
Object.assign(window, { measured })
