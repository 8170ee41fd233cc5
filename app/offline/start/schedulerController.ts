import { storeOf } from '../../common/offline/store/storeOf'
import { carryOut } from '../failure'
import type { SetupServices } from '../setupServices'

/** Downloads, after the first login, what the user and the login location need before any records. */
export class SchedulerController {
  constructor(private readonly services: SetupServices) {}

  start(): void {
    void carryOut(this.services, async () => {
      await this.services.offlineDbInitialization()
      const preventResolve = await this.testConfig()
      if (!preventResolve) await this.prepare()
      await this.services.navigation.go('initSync', { isPrepared: !preventResolve }, { replace: true })
    })
  }

  /** Whether an earlier login has brought it all. */
  private async testConfig(): Promise<boolean> {
    const { offlineService } = this.services
    return (
      Boolean(await storeOf(this.services).getConfig('home')) && offlineService.getItem('eventLogCategories') !== null
    )
  }

  private async prepare(): Promise<void> {
    const { offlineConfigInitialization, offlineLocationInitialization, offlineReferenceDataInitialization } =
      this.services
    await offlineReferenceDataInitialization(true)
    await offlineLocationInitialization()
    await offlineConfigInitialization()
  }
}
