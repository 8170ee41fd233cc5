import { expect, it, onTestFinished, vi } from 'vitest'
import { OpenElsewhere, PWAUtils } from './pwaUtils'

it('removes nothing while the service worker does not tell whether another window is open', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const workers = Object.assign(new EventTarget(), {
    getRegistration: async () => ({ active: { postMessage: () => undefined } }),
  })
  Object.defineProperty(navigator, 'serviceWorker', { configurable: true, value: workers })
  onTestFinished(() => {
    vi.useRealTimers()
    Reflect.deleteProperty(navigator, 'serviceWorker')
  })
  localStorage.setItem('initialSyncStatus', 'complete')
  const removal = expect(PWAUtils.uninstall([])).rejects.toBeInstanceOf(OpenElsewhere)
  await vi.runAllTimersAsync()
  await removal
  expect(localStorage.getItem('initialSyncStatus')).toBe('complete')
})
