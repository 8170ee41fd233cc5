import type { SetupServices } from '../setupServices'

type Services = Pick<SetupServices, 'messagingService' | 'navigation' | 'offlineService' | 'sessionService' | 'storage'>

/** The very first question to the server may be what fails. */
export const hasServerAnswered = (storage: SetupServices['storage']) =>
  storage.getItem('allowMultipleLoginLocation') !== null

/** Offers another try after a failed step. */
export class ErrorController {
  constructor(private readonly services: Services) {}

  async retry(): Promise<void> {
    const { messagingService, navigation, offlineService, sessionService, storage } = this.services
    await sessionService.destroy()
    messagingService.clearAll()
    const deviceType = offlineService.getAppPlatform()
    await (hasServerAnswered(storage) || !deviceType
      ? navigation.go('initScheduler', {}, { replace: true })
      : navigation.go('device', { deviceType }, { replace: true }))
  }
}
