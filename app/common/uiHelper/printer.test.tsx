import { waitFor } from '@testing-library/react'
import { observer } from 'mobx-react-lite'
import { expect, it, vi } from 'vitest'
import { createPage } from '../page/createPage'
import { Markup } from '../page/markup'
import { model } from '../page/model'
import { widget } from '../page/screen'
import { pageServices } from '../page/services'
import { Printer } from './printer'
import { Spinner } from './spinner'

class VitalsController {
  pulse = ''
  constructor(private readonly services: { spinner: Spinner }) {
    model(this, { services: false })
  }
  start() {
    void this.services.spinner.forPromise(new Promise<string>(resolve => setTimeout(() => resolve('84'), 150))).then(pulse => {
      this.pulse = pulse
    })
  }
}
const Vitals = widget(
  VitalsController,
  observer(({ controller }) => <b>Pulse {controller.pulse}</b>),
)

const files: Readonly<Record<string, unknown>> = {
  'card.html':
    '<link rel="stylesheet" media="print" href="card.css"><img src="photo.png"><p>{{ patient.name }}</p><zk-vitals></zk-vitals><script src="code.js"></script><script>draw("</p>")</script>',
  'card.css': 'p { color: red }',
  'photo.png': new Blob(['x'], { type: 'image/png' }),
  'code.js': 'function draw() { return "</script>" }',
}

function printingPage() {
  const page = createPage<{ printer: Printer; markup: Markup; session: { isBeingPrinted: boolean }; messagingService: { messages: { error: unknown[] } } }>(
    pageServices,
    {
      markup: Markup,
      printer: Printer,
      spinner: Spinner,
      http: class {
        get = async (address: string) => {
          if (!(address in files)) throw new Error('404')
          return { data: files[address] }
        }
      },
    },
  )
  page.services.markup.registerWidget('zk-vitals', Vitals)
  return page.services
}

const frame = () => document.querySelector('iframe')
const printed = () => window.dispatchEvent(new MessageEvent('message', { source: frame()?.contentWindow as Window }))

it('prints a layout once its widgets have loaded, alone in a frame that needs nothing from outside', async () => {
  const { printer, session } = printingPage()
  const end = printer.print('card.html', { patient: { name: 'Meena <Kumari>' } })
  expect(session.isBeingPrinted).toBe(true)
  await waitFor(() => expect(frame()).not.toBeNull(), { timeout: 3000 })
  expect(frame()?.getAttribute('sandbox')).toBe('allow-scripts allow-modals')
  const markup = frame()?.srcdoc
  for (const part of [
    '<style media="print">p { color: red }</style>',
    'src="data:image/png;base64,eA=="',
    '<p>Meena &lt;Kumari&gt;</p>',
    '<b>Pulse 84</b>',
    '<script>function draw() { return "<\\/script>" }</script>',
    '<script>draw("</p>")</script>',
  ])
    expect(markup).toContain(part)
  printed()
  await end
  expect([session.isBeingPrinted, frame()]).toEqual([false, null])
})

it('says so when a layout cannot be had, and ends the print', async () => {
  const { printer, session, messagingService } = printingPage()
  await printer.print('missing.html', {})
  expect([session.isBeingPrinted, frame(), messagingService.messages.error]).toMatchObject([false, null, [{ value: 'PRINT_FAILED' }]])
})

it('calls back after a view of our own is printed', async () => {
  const { printer } = printingPage()
  const after = vi.fn()
  const end = printer.printFromScope(<h1>Visit</h1>, after)
  await waitFor(() => expect(frame()?.srcdoc).toContain('<h1>Visit</h1>'))
  expect(after).not.toHaveBeenCalled()
  printed()
  await end
  expect(after).toHaveBeenCalledTimes(1)
})
