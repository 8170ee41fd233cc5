import type { SetupServices } from '../setupServices'

type Services = Pick<SetupServices, 'messagingService' | 'navigation' | 'offlineService' | 'sessionService' | 'storage'>

/** Offers another try after a failed step. */
export class ErrorController {
  constructor(private readonly services: Services) {}

  async retry(): Promise<void> {
    const { messagingService, navigation, offlineService, sessionService, storage } = this.services
    await sessionService.destroy()
    messagingService.clearAll()
    const deviceType = offlineService.getAppPlatform()
    // The very first question to the server may be what failed.
    const isAsked = storage.getItem('allowMultipleLoginLocation') !== null
    await (isAsked || !deviceType
      ? navigation.go('initScheduler', {}, { replace: true })
      : navigation.go('device', { deviceType }, { replace: true }))
  }
}
