import { expect, vi } from 'vitest'
import { aDevice, type TestDevice } from '../../tests/device/testDevice'
import type { SetupServices } from './setupServices'

export const LOGIN = '../home/index.html#/login'
export const LAUNCHER = '../home/index.html#/dashboard'

/** Opens the setup page anew, at one of its states. */
export function setupPage<C extends { start(): void }>(
  device: TestDevice,
  Controller: new (services: SetupServices) => C,
  parameters: Record<string, unknown> = {},
) {
  device.server.journal.clear()
  const services = device.openPage()
  services.navigation.parameters = parameters
  const controller = new Controller(services)
  controller.start()
  return {
    services,
    controller,
    /** The last part of each path that the server was asked for. */
    asked: () => device.server.journal.requests.map(({ path }) => path.split('/').at(-1)),
    text: () => services.messagingService.messages.error.map(message => message.value),
    leadsTo: (next: string) => vi.waitFor(() => expect(services.navigation.moves).toEqual([next]), { timeout: 10_000 }),
  }
}

/** An app that is opened for the first time. */
export const aNewDevice = () => aDevice({ isInstalled: false })
