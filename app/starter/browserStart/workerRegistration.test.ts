/*
 * Runs `WorkerRegistration` against a browser made of plain event targets, whose workers change
 * state only when a test says so. `browser` builds the container and its one registration, and
 * `start` wraps them with the services that the class needs. How a start ended shows in
 * `openPage`, `alert` and `problem`. Those two spies are shared by the tests, so counts of their
 * calls hold only from the last clearing on.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { CHECK_FOR_MULTIPLE_CLIENTS, TAKE_OVER } from '../../common/util/calls/workerMessages'
import { WorkerRegistration } from './workerRegistration'

const alert = vi.fn()
const openPage = vi.fn()

class Worker extends EventTarget {
  postMessage = vi.fn()
  /**
   * The start compares this address with that of its own script: a different one would make it
   * register again, even with an active worker.
   */
  scriptURL = new URL('service-worker.js', window.location.href).href
  constructor(public state: ServiceWorkerState) {
    super()
  }
  become(state: ServiceWorkerState) {
    // The state has to change before the event goes out, as the listener reads it from the worker.
    this.state = state
    this.dispatchEvent(new Event('statechange'))
  }
}

/** A browser whose registration holds these workers; it answers the question for other windows. */
function browser({
  active = null,
  installing = null,
  severalOpen = false,
}: {
  active?: Worker | null
  installing?: Worker | null
  severalOpen?: boolean
}) {
  const registration = Object.assign(new EventTarget(), { active, installing, waiting: null })
  const workers = Object.assign(new EventTarget(), {
    controller: null,
    getRegistration: async () => registration,
    register: vi.fn(async () => registration),
  })
  // The answer arrives while `postMessage` is still running, and repeats the type of the question.
  // Without an active worker nobody answers.
  active?.postMessage.mockImplementation(({ type }) =>
    workers.dispatchEvent(new MessageEvent('message', { data: { type, data: severalOpen } })),
  )
  return workers
}

const start = (workers: ReturnType<typeof browser> | undefined, online = true, isSecure = true) =>
  new WorkerRegistration({
    workers: workers as unknown as ServiceWorkerContainer,
    isSecure,
    pageStorage: sessionStorage,
    isOnline: () => online,
    alert,
    note: () => undefined,
    openPage,
  })

beforeEach(() => {
  // The count of failed attempts is kept here: left over from one test, it would take retries from
  // the next.
  sessionStorage.clear()
  vi.clearAllMocks()
})

it('opens the setup page on a first visit once the worker is installed', async () => {
  const installing = new Worker('installing')
  await start(browser({ installing })).registerServiceWorker()
  expect(openPage).not.toHaveBeenCalled()
  installing.become('installed')
  expect(openPage).toHaveBeenCalledWith('offline/index.html#/device/chrome-app')
})

it('opens the setup page at once on a later visit, but not while another window is open', async () => {
  const active = new Worker('activated')
  const workers = browser({ active })
  await start(workers).registerServiceWorker()
  expect(workers.register).not.toHaveBeenCalled()
  expect(active.postMessage).toHaveBeenCalledWith({ type: CHECK_FOR_MULTIPLE_CLIENTS })
  expect(openPage).toHaveBeenCalledTimes(1)

  const second = start(browser({ active: new Worker('activated'), severalOpen: true }))
  await second.registerServiceWorker()
  // The spy still holds the call of the first start, so one call in all means that the second
  // opened nothing.
  expect(openPage).toHaveBeenCalledTimes(1)
  expect(alert).toHaveBeenCalledWith('close the other tabs')
  expect(second.problem).toContain('another tab')
})

it('starts with a new version that waits, once that has taken over', async () => {
  const waiting = new Worker('installed')
  const workers = browser({ active: new Worker('activated') })
  // `getRegistration` gives the same object each time, so the start sees the worker that is put in
  // here.
  Object.assign(await workers.getRegistration(), { waiting })
  const started = start(workers).registerServiceWorker()
  await vi.waitFor(() => expect(waiting.postMessage).toHaveBeenCalledWith({ type: TAKE_OVER }))
  waiting.become('activating')
  await Promise.resolve()
  expect(openPage).not.toHaveBeenCalled()
  waiting.become('activated')
  await started
  expect(openPage).toHaveBeenCalledOnce()
})

// In the first case the silent worker replaces the one that answers, so the question for other
// windows hangs. In the second that question is answered, and only the take-over hangs.
it.each([
  ['the installed version', () => ({ active: new Worker('activated') })],
  ['a waiting version', () => ({ waiting: new Worker('installed') })],
])('opens the app also when %s never answers', async (_, silent) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const workers = browser({ active: new Worker('activated') })
  Object.assign(await workers.getRegistration(), silent())
  const started = start(workers).registerServiceWorker()
  // After one second the start still waits for an answer; running the remaining timers ends the
  // wait.
  await vi.advanceTimersByTimeAsync(1000)
  expect(openPage).not.toHaveBeenCalled()
  await vi.runAllTimersAsync()
  await started
  expect(openPage).toHaveBeenCalledOnce()
})

// Online, the stored count goes from 0 to 3 with three retries after the first attempt, and the
// fourth failure finds it at the limit. Offline, the first failure ends the start.
it.each([
  { online: true, attempts: 4 },
  { online: false, attempts: 1 },
])('gives up after $attempts attempts while online is $online', async ({ online, attempts }) => {
  const workers = browser({})
  workers.register.mockRejectedValue(new Error('no script'))
  const registration = start(workers, online)
  await registration.registerServiceWorker()
  expect(workers.register).toHaveBeenCalledTimes(attempts)
  expect(registration.problem).toContain('try again')
})

it('installs anew when the first worker fails to install', async () => {
  const installing = new Worker('installing')
  const workers = browser({ installing })
  await start(workers).registerServiceWorker()
  installing.become('redundant')
  // The listener starts the retry without anybody awaiting it, hence the waiting here. The second
  // attempt meets the same worker, which is already followed, and so adds no second listener.
  await vi.waitFor(() => expect(workers.register).toHaveBeenCalledTimes(2))
})

// Neither case has a container; `isSecure` alone decides which advice is given.
it.each([
  ['the browser has none', true, 'current version of Chrome'],
  ['the address is not a secure one', false, 'must begin with https'],
])('says what to do without service workers when %s', async (_, isSecure, advice) => {
  const registration = start(undefined, true, isSecure)
  await registration.registerServiceWorker()
  expect(registration.problem).toContain(advice)
})
