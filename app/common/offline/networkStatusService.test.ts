/*
 * Follows the connection through a MobX reaction, which is what makes the service listen to the
 * window at all.
 */
import { autorun } from 'mobx'
import { expect, it, vi } from 'vitest'
import { NetworkStatusService } from './networkStatusService'

it('tells at once when the connection goes and comes back', () => {
  const network = new NetworkStatusService()
  const flag = vi.spyOn(navigator, 'onLine', 'get')
  const seen: boolean[] = []
  const stop = autorun(() => seen.push(network.isOnline()))
  for (const online of [false, true]) {
    flag.mockReturnValue(online)
    window.dispatchEvent(new Event(online ? 'online' : 'offline'))
  }
  // With its last observer gone the atom stops listening, so the next event adds nothing to seen.
  stop()
  window.dispatchEvent(new Event('offline'))
  expect(seen).toEqual([true, false, true])
  flag.mockReturnValue(false)
  expect(network.isOnline()).toBe(false)
})
