/*
 * Runs the real `OfflineStatusService` together with the real `NetworkBanner`, with fake timers
 * and a stubbed `fetch`. A test sets `isServerUp`, lets `open` render the banner and start the
 * watch, moves the clock with `after`, and then reads the banner's text or counts the requests.
 * The translation stub returns its key, so the expected texts are keys.
 */
import { cleanup, screen as page, render } from '@testing-library/react'
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServicesContext } from '../../page/servicesContext'
import { NetworkBanner } from './networkBanner'
import { OfflineStatusService } from './offlineStatusService'

let isServerUp = true
/**
 * A missing icon counts as an answer too: the service only asks whether `fetch` rejects, so a 404
 * means up.
 */
const request = vi.fn(async () => {
  if (!isServerUp) throw new TypeError('Failed to fetch')
  return new Response(null, { status: 404 })
})
/**
 * `act` lets React render what the timers changed, and the async form also lets the promises
 * between them settle. With 0 it only finishes what is already due.
 */
const after = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('fetch', request.mockClear())
  isServerUp = true
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

async function open(networkConnectivity?: object, isOfflineApp = true) {
  const appService = { getAppDescriptor: () => ({ getConfigValue: () => networkConnectivity ?? null }) as never }
  const offlineStatusService = new OfflineStatusService({
    appService,
    constants: { faviconUrl: '/zanvik/favicon.ico' },
  })
  const services = {
    offlineService: { isOfflineApp: () => isOfflineApp },
    offlineStatusService,
    $zanvikTranslate: { translate: (key: string) => key },
  }
  render(<NetworkBanner />, {
    wrapper: ({ children }) => <ServicesContext value={services}>{children}</ServicesContext>,
  })
  // Called twice on purpose: a second watch would double the requests that the tests count.
  offlineStatusService.setOfflineOptions()
  offlineStatusService.setOfflineOptions()
  await after(0)
}
const banner = () => page.queryByRole('status')?.textContent

it.each([
  [undefined, 5000],
  [{ networkStatusCheckInterval: 0 }, 5000],
  [{ networkStatusCheckInterval: 30_000 }, 30_000],
])('looks for the server at the configured times: %j', async (configured, interval) => {
  await open(configured)
  await after(interval - 1)
  // The one request so far is the check made at the start of the watch; the first tick of the
  // interval adds the second. A configured 0 falls back to 5000.
  expect(request).toHaveBeenCalledTimes(1)
  await after(1)
  expect(request).toHaveBeenCalledTimes(2)
})

it('tells when the server goes and when it is back, and asks less often in between', async () => {
  await open()
  expect(banner()).toBeUndefined()
  isServerUp = false
  await after(5000)
  expect(banner()).toBe('NETWORK_DOWN_KEY NETWORK_NOT_NEEDED_KEY')
  request.mockClear()
  await after(20_000)
  // Down since 5 s, the watch retries 10 s after each failure, at 15 s and 25 s. The ticks every 5
  // s go on, but ask nothing while the state is 'down'; otherwise there would be more than two
  // requests.
  expect(request).toHaveBeenCalledTimes(2)
  isServerUp = true
  window.dispatchEvent(new Event('online'))
  await after(0)
  expect(banner()).toBe('NETWORK_UP_KEY')
  await after(5000)
  expect(banner()).toBeUndefined()
})

it('doesn’t pile up checks on a network that takes its time', async () => {
  // The first request never settles, so the ticks at 1, 2, 3 and 4 s all fall into the same
  // unfinished check.
  request.mockReturnValueOnce(new Promise(() => {}))
  await open({ networkStatusCheckInterval: 1000 })
  await after(4000)
  expect(request).toHaveBeenCalledOnce()
})

it('promises nothing in the online client, which keeps nothing', async () => {
  isServerUp = false
  await open(undefined, false)
  expect(banner()).toBe('NETWORK_DOWN_KEY')
})

it('keeps quiet where the implementation wants no banner', async () => {
  isServerUp = false
  await open({ showNetworkStatusMessage: false })
  expect(banner()).toBeUndefined()
})
