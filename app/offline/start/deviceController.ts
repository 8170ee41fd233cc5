import { PATIENCE } from '../../common/offline/sync/download'
import { isSetting } from '../../common/page/http/answers'
import { carryOut } from '../failure'
import type { SetupServices } from '../setupServices'

type Services = Pick<SetupServices, 'constants' | 'http' | 'messagingService' | 'navigation' | 'offlineService'>

const isRecord = (value: unknown) => typeof value === 'object' && value !== null

/** Notes which platform the app runs on. A new device also asks whether the hospital has several login locations. */
export class DeviceController {
  constructor(private readonly services: Services) {}

  start(): void {
    void carryOut(this.services, () => this.prepare())
  }

  private async prepare(): Promise<void> {
    const { constants, http, navigation, offlineService } = this.services
    const type = offlineService.platformOfBuild
    // Anybody can send such an address, and the other kind's store is not there.
    if (!type || navigation.parameters.deviceType !== type) return
    offlineService.setAppPlatform(type)
    if (!isRecord(offlineService.getItem('initialSyncStatus'))) {
      const property = 'allowMultipleLoginLocation'
      const { data } = await http.get(constants.globalPropertyUrl, {
        params: { property },
        patience: PATIENCE,
        accepts: isSetting,
      })
      offlineService.setItem(property, data)
    }
    await navigation.go('initScheduler', {}, { replace: true })
  }
}
