/*
 * Raises failures in the ways a page meets them (error events, rejected promises, router moves, a
 * component that throws) and checks what the handler shows, logs and keeps. Each test gets a new
 * handler that watches the window, so both listeners must be off again before the next one starts.
 * The router is shared: its default error handler is replaced by each watch(), not removed by
 * stop().
 */
import { cleanup, fireEvent, screen as page, render } from '@testing-library/react'
import { Rejection } from '@uirouter/core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SessionFailure } from '../auth/sessionFailure'
import { ErrorBoundary } from '../page/errorBoundary'
import { HttpFailure } from '../page/http/http'
import { createRouter } from '../page/routing/startPage'
import { ServicesContext } from '../page/servicesContext'
import { ExceptionHandler } from './exceptionHandler'

const now = new Date(2026, 11, 26, 10, 30)
const router = createRouter()
const log = vi.fn()
const showMessage = vi.fn()
let handler: ExceptionHandler
let stop = () => {}

beforeEach(() => {
  vi.resetAllMocks()
  // The stub passes the error on as a window event, as a browser's reportError does, so that a
  // fault from the router comes back through the handler's own listener.
  vi.stubGlobal('reportError', vi.fn(throwInHandler))
  handler = new ExceptionHandler({
    clock: { now: () => now },
    loggingService: { log },
    messagingService: { showMessage },
    router,
  })
  stop = handler.watch()
})
afterEach(() => {
  stop()
  cleanup()
})

const throwInHandler = (error: unknown) => window.dispatchEvent(new ErrorEvent('error', { error }))
const reject = (reason: unknown) => window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }))

it('tells what no code has caught, once, and keeps the details', () => {
  const exception = new TypeError('dose is undefined', { cause: 'the order of 3 May' })
  throwInHandler(exception)
  // The same object arrives a second time, now as a rejection, and the handler's WeakSet drops it.
  reject(exception)
  expect(showMessage).toHaveBeenCalledExactlyOnceWith('error', 'TypeError: dose is undefined')
  expect(log).toHaveBeenCalledExactlyOnceWith({
    timestamp: now,
    browser: navigator.userAgent,
    errorUrl: window.location.href,
    errorMessage: 'TypeError: dose is undefined',
    stackTrace: expect.arrayContaining([expect.stringContaining('exceptionHandler.test')]),
    cause: 'the order of 3 May',
  })
  expect(handler.exceptions).toHaveLength(1)
  // Text cannot be held in a WeakSet, so it is never taken for a repetition and is told as it
  // stands.
  reject('a plain text')
  expect(showMessage).toHaveBeenLastCalledWith('error', 'a plain text')
})

it('tells of exceptions that the browser does not hand out, but not of layouts that took two rounds', () => {
  // Neither event carries an error, so the message decides: the first becomes null because of how
  // it begins, the second is handled as text.
  for (const message of ['ResizeObserver loop completed with undelivered notifications.', 'Script error.']) {
    window.dispatchEvent(new ErrorEvent('error', { message }))
  }
  expect(showMessage).toHaveBeenCalledExactlyOnceWith('error', 'Script error.')
})

it.each([
  ['a request without an answer', new HttpFailure(-1, undefined, '/x')],
  ['a move to another screen that was overtaken', Rejection.superseded()],
])('says nothing of %s', (_, reason) => {
  reject(reason)
  expect(showMessage).not.toHaveBeenCalled()
})

// The last column counts both log entries and reportError calls. A SessionFailure is an obstacle,
// which the router's handler shows directly, so both stay at 0.
it.each([
  ['broken', new Error('No such bed'), 'Error: No such bed', 1],
  ['refused', new SessionFailure('COULD_NOT_GET_PROVIDER'), 'COULD_NOT_GET_PROVIDER', 0],
])('tells why a %s screen could not open, and logs only faults', async (name, failure, text, logged) => {
  // The eager resolve rejects while the move is under way, and the router wraps the failure in a
  // Rejection whose detail the handler takes out.
  router.stateRegistry.register({
    name,
    resolve: [{ token: 'x', resolveFn: () => Promise.reject(failure), policy: { when: 'EAGER' } }],
  })
  await router.stateService.go(name).catch(() => undefined)
  await vi.waitFor(() => expect(showMessage).toHaveBeenCalledExactlyOnceWith('error', text))
  expect(log).toHaveBeenCalledTimes(logged)
  expect(reportError).toHaveBeenCalledTimes(logged)
})

// The first stack repeats the exception's text over two lines, which must go before the split, or
// "lines" would count as a frame. The second has no such heading, but ends in a line break that
// leaves an empty frame to filter out.
it.each(['Error: two\nlines\n    at save (a.js:1)\n    at press (a.js:9)', 'save@a.js:1\npress@a.js:9\n'])(
  'finds the frames in the stack %j',
  stack => {
    throwInHandler(Object.assign(new Error('two\nlines'), { stack }))
    expect(handler.exceptions[0]?.stackTrace).toEqual([
      expect.stringContaining('save'),
      expect.stringContaining('press'),
    ])
  },
)

it('never fails itself', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  log.mockImplementation(() => {
    throw new Error('no store')
  })
  expect(() => throwInHandler(new Error('first'))).not.toThrow()
  // The warning shows that the throw from log ended in the catch of record().
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('Error logging failed'))
})

function Chart({ scale }: { scale: { step?: number } }) {
  if (!scale.step) throw new Error('no scale')
  return <p>Chart</p>
}

// The translation stub returns its key, which is why the button is found as TRY_AGAIN_KEY.
it('keeps the rest of the page when a part cannot be drawn, and draws it again on demand', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const scale: { step?: number } = {}
  const services = { $zanvikTranslate: { translate: (key: string) => key } }
  render(
    <ServicesContext value={services}>
      <p>Prescriptions</p>
      <ErrorBoundary>
        <Chart scale={scale} />
      </ErrorBoundary>
    </ServicesContext>,
  )
  expect(page.getByText('Prescriptions')).toBeTruthy()
  expect(showMessage).toHaveBeenCalledExactlyOnceWith('error', 'Error: no scale')
  // Chart holds this very object, so the change is seen only once the button makes it draw again.
  scale.step = 5
  fireEvent.click(page.getByText('TRY_AGAIN_KEY'))
  expect(page.getByText('Chart')).toBeTruthy()
})
