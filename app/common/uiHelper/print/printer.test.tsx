import { asValue } from 'awilix'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createPage } from '../../page/createPage'
import { Http, HttpFailure } from '../../page/http/http'
import { model } from '../../page/model'
import { useServices, widget } from '../../page/screen'
import { type PageServices, pageServices } from '../../page/services'
import { Spinner } from '../spinner/spinner'
import { LayoutFiles } from './layoutFiles'
import { type PrinterServices, printerServices } from './printerServices'
import { printInFrame } from './printFrame'

class VitalsController {
  pulse = ''
  constructor(private readonly services: { spinner: Spinner }) {
    model(this, { services: false })
  }
  start() {
    void this.services.spinner
      .forPromise(new Promise<string>(resolve => setTimeout(() => resolve('84'), 3000)))
      .then(pulse => {
        this.pulse = pulse
      })
  }
}
const Vitals = widget(
  VitalsController,
  observer(({ controller }) => <b>Pulse {controller.pulse}</b>),
)

const files: Readonly<Record<string, unknown>> = {
  '/layouts/card.html': `<link rel="stylesheet" media="print" href="card.css"><img src="photo.png"><img src="gone.png">{% include './heading.html' %}
    <p>{{ patient.name }}{{ patient.age | age }}</p><zk-vitals></zk-vitals><script async src="code.js"></script><script>draw("</p>")</script>`,
  '/layouts/heading.html': "<h1>{{ 'CARD_KEY' | translate }}, {{ today | zanvikDate }}</h1>",
  '/layouts/broken.html': '{% if %',
  '/layouts/prying.html':
    '<script src="/openmrs/ws/patient;.js"></script><script src="/%6Fpenmrs/ws/patient.js"></script><link rel="stylesheet" href="/data/store.db"><img src="/data/list.png">',
  '/openmrs/ws/patient;.js': 'secret',
  '/%6Fpenmrs/ws/patient.js': 'secret',
  '/data/store.db': 'secret',
  '/data/list.png': new Blob(['secret'], { type: 'application/json' }),
  '/card.css': 'p { color: red }',
  '/photo.png': new Blob(['x'], { type: 'image/png' }),
  '/code.js': 'function draw() { return "</script>" }',
}

async function get(address: string) {
  const data = files[new URL(address, document.baseURI).pathname]
  if (!data) throw new HttpFailure(404, undefined, address)
  return { data }
}

function printingPage(http: Pick<Http, 'get'> = { get } as Http) {
  const { services } = createPage<PageServices & PrinterServices & { spinner: Spinner }>(
    pageServices,
    printerServices,
    {
      spinner: Spinner,
      http: asValue(http),
      configurations: asValue({ patientAttributesConfig: () => [], patientConfig: () => ({}) }),
      $zanvikTranslate: asValue({ translate: (key: string) => (key === 'CARD_KEY' ? 'Patient card' : key) }),
    },
  )
  services.markup.registerWidget('zk-vitals', Vitals)
  return services
}

const frame = () => document.querySelector('iframe')
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => {
  vi.useRealTimers()
  // A test that fails leaves its sheet, which the next one would take for its own.
  frame()?.remove()
})

async function timePassesUntil(isOver: () => unknown) {
  while (!isOver()) await vi.advanceTimersByTimeAsync(10)
}

const printed = () =>
  window.dispatchEvent(new MessageEvent('message', { source: frame()?.contentWindow, data: 'printed' }))

it('prints a layout once its widgets have loaded, alone in a frame that needs nothing from outside', async () => {
  const { printer } = printingPage()
  const end = printer.print('layouts/card.html', { patient: { name: 'Meena <Kumari>' }, today: new Date(2015, 2, 5) })
  await timePassesUntil(frame)
  expect(frame()?.getAttribute('sandbox')).toBe('allow-scripts allow-modals')
  const markup = frame()?.srcdoc
  for (const part of [
    '<style media="print">p { color: red }</style>',
    '<img src="data:image/png;base64,eA=="><img>',
    '<h1>Patient card, 05 Mar 15</h1>',
    '<p>Meena &lt;Kumari&gt;</p>',
    '<b>Pulse 84</b>',
    '<script>function draw() { return "<\\/script>" }</script>',
    '<script>draw("</p>")</script>',
  ])
    expect(markup).toContain(part)
  printed()
  await end
  expect(frame()).toBeNull()
})

it.each([
  '/openmrs/ws/patient?q=a',
  '/%6Fpenmrs/ws/patient',
  '/.//openmrs/ws/patient',
  '/openmrs;x/ws/patient',
  '/x/..;/openmrs/ws/patient',
  '/x/..%2Fopenmrs/ws/patient',
  'file:///data/store.db',
  'https://elsewhere.example/sheet?Meena',
])('includes no record in a layout, no other file of a tablet, and asks nobody elsewhere: %s', async address => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { http, messagingService, printer } = printingPage()
  const layout = `<p>{% include '${address}' %}</p><script>send(document.body.textContent)</script>`
  vi.spyOn(http, 'get').mockImplementation(async asked => ({
    data: (asked.endsWith('/card.html') ? layout : 'secret') as never,
    status: 200,
    header: () => null,
  }))
  const end = printer.print('layouts/card.html', {})
  await timePassesUntil(() => frame() || messagingService.messages.error.length)
  expect([frame(), messagingService.messages.error[0]?.value]).toEqual([null, 'PRINT_FAILED'])
  await end
})

it('a tablet, whose pages are files, has the server give what is not packed of the configuration', async () => {
  document.head.innerHTML = '<base href="file:///android_asset/www/registration/index.html">'
  const http = { get: vi.fn() }
  const layoutFiles = new LayoutFiles({ constants: { hostURL: 'https://clinic.test' }, http })
  await layoutFiles.get('/zanvik_config/openmrs/apps/registration/address.txt', { asText: true }).finally(() => {
    document.head.innerHTML = ''
  })
  const [[address]] = http.get.mock.calls as [[string]]
  expect(address).toBe('https://clinic.test/zanvik_config/openmrs/apps/registration/address.txt')
})

it.each([401, 403, 404])('leaves out a photo that is answered with %i, and sends nobody to the login', async status => {
  const http = new Http({ constants: { hostURL: '' } }, async () => ({ status, data: '', header: () => null }))
  const told = vi.fn()
  http.onFailure(told)
  const end = printInFrame('<img src="/openmrs/photo.png">', http)
  await timePassesUntil(frame)
  expect([frame()?.srcdoc, told.mock.calls]).toEqual([expect.stringContaining('<body><img>'), []])
  printed()
  await end
})

it('fetches nothing for a layout but its style sheets, scripts and pictures', async () => {
  const end = printingPage().printer.print('layouts/prying.html', {})
  await timePassesUntil(frame)
  expect(frame()?.srcdoc).not.toMatch(/secret|base64/)
  printed()
  await end
})

function Broken(): never {
  throw new Error('No such visit')
}

it.each<[string, (printer: PrinterServices['printer']) => Promise<void>, string?]>([
  ['a layout cannot be had', printer => printer.print('missing.html', {}), 'missing.html'],
  ['a layout cannot be read', printer => printer.print('layouts/broken.html', {}), 'layouts/broken.html'],
  ['the frame waits on a network that hangs', printer => printer.printFromScope(<h1>Visit</h1>)],
  ['a view breaks', printer => printer.printFromScope(<Broken />, () => expect.unreachable())],
])('prints nothing and says so when %s', async (_, print, file) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { printer, messagingService } = printingPage()
  const end = print(printer)
  await timePassesUntil(() => messagingService.messages.error.length)
  await end
  expect([frame(), document.querySelector('#overlay.shown')]).toEqual([null, null])
  expect(messagingService.messages.error).toMatchObject([
    { value: 'PRINT_FAILED' },
    ...(file ? [{ value: expect.stringContaining(file) }] : []),
  ])
})

it('calls back after a view of our own is printed', async () => {
  const { printer } = printingPage()
  const after = vi.fn()
  const end = printer.printFromScope(<h1>Visit</h1>, after)
  await timePassesUntil(frame)
  expect(frame()?.srcdoc).toContain('<h1>Visit</h1>')
  expect(after).not.toHaveBeenCalled()
  printed()
  await end
  expect(after).toHaveBeenCalledTimes(1)
})

function Late({ load }: { load: () => Promise<unknown> }) {
  const { spinner } = useServices<{ spinner: Spinner }>()
  useEffect(() => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      void spinner.forPromise(load())
    }
    port2.postMessage(null)
  }, [load, spinner])
  return <h1>Visit</h1>
}

it('waits for a part that a busy device draws late', async () => {
  const { printer } = printingPage()
  const { postMessage } = MessagePort.prototype
  vi.spyOn(MessagePort.prototype, 'postMessage').mockImplementation(function (this: MessagePort, message) {
    setTimeout(() => postMessage.call(this, message), 1000)
  })
  const hasLoaded = vi.fn()
  const load = () => new Promise<void>(resolve => setTimeout(resolve, 3000)).then(hasLoaded)
  const end = printer.printFromScope(<Late load={load} />)
  await timePassesUntil(frame)
  expect(hasLoaded).toHaveBeenCalledTimes(1)
  printed()
  await end
})

describe('with a server that never answers, a device', () => {
  const silent = () =>
    new Http({ constants: { hostURL: '' } }, ({ signal }) => {
      return new Promise(resolve => signal?.addEventListener('abort', () => resolve(undefined)))
    })

  /** Milliseconds until the sheet goes to the printer. */
  async function timeOf(print: () => Promise<unknown>, check?: () => void) {
    const start = performance.now()
    const end = print()
    await timePassesUntil(frame)
    const time = performance.now() - start
    check?.()
    printed()
    await end
    return time
  }

  it('prints at once what needs no server, whatever the page behind it asks', async () => {
    const { http, printer, spinner } = printingPage(silent())
    void spinner.forPromise(http.get('/disposition').catch(() => undefined))
    expect(await timeOf(() => printer.printFromScope(<h1>Visit</h1>))).toBeLessThan(1000)
  })

  it('waits no longer for a section that the page has asked for in vain', async () => {
    const { http, printer } = printingPage(silent())
    const load = () => http.get('/disposition').catch(() => undefined)
    const asked = load()
    await vi.advanceTimersByTimeAsync(10_000)
    await asked
    const check = () => expect(http.isForPaper).toBe(false)
    const time = await timeOf(() => printer.printFromScope(<Late load={load} />), check)
    expect(Math.round(time / 1000)).toBe(10)
  })

  it.each([
    ['<img src="/photo.png">', 3],
    ['<link rel="stylesheet" href="/card.css">', 5],
    ['<script src="/code.js"></script>', 5],
  ])('waits for %s %i seconds', async (markup, seconds) => {
    const time = await timeOf(() => printInFrame(markup, silent()))
    expect(Math.round(time / 1000)).toBe(seconds)
  })
})

it('a device gets a photo that a slow server gives to its page first, and asks for it once in a sheet', async () => {
  class Drawn {
    onload = (_: object) => {}
    set src(_: string) {
      setTimeout(() => this.onload({}), 2500)
    }
  }
  vi.stubGlobal('Image', Drawn)
  const photo = { data: new Blob(['x'], { type: 'image/png' }) }
  const http = { get: vi.fn(() => new Promise(resolve => setTimeout(() => resolve(photo), 5000))) }
  const end = printInFrame('<img src="/photo.png"><img src="/photo.png">', http as never)
  await timePassesUntil(frame)
  expect(frame()?.srcdoc).toContain('<img src="data:image/png;base64,eA=="><img src="data:image/png;base64,eA==">')
  expect(http.get).toHaveBeenCalledTimes(1)
  printed()
  await end
})

it('leaves the print dialog open for as long as the person likes', async () => {
  const { printer } = printingPage()
  const end = printer.printFromScope(<h1>Visit</h1>)
  await timePassesUntil(frame)
  window.dispatchEvent(new MessageEvent('message', { source: frame()?.contentWindow, data: 'loaded' }))
  await vi.advanceTimersByTimeAsync(600_000)
  expect(frame()).not.toBeNull()
  printed()
  await end
})
