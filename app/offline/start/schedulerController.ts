import { storeOf } from '../../common/offline/store/storeOf'
import { carryOut } from '../failure'
import type { SetupServices } from '../setupServices'

/** Downloads, after the first login, what the user and the login location need before any records. */
export class SchedulerController {
  constructor(private readonly services: SetupServices) {}

  start(): void {
    void carryOut(this.services, async () => {
      await this.services.offlineDbInitialization()
      const preparedFor = (await this.testConfig()) ? null : await this.prepare()
      await this.services.navigation.go('initSync', { preparedFor }, { replace: true })
    })
  }

  /** Whether an earlier login has brought it all. */
  private async testConfig(): Promise<boolean> {
    const { offlineService } = this.services
    return (
      Boolean(await storeOf(this.services).getConfig('home')) && offlineService.getItem('eventLogCategories') !== null
    )
  }

  /** Answers the login location that is prepared. */
  private async prepare(): Promise<string> {
    const {
      offlineConfigInitialization,
      offlineDbInitialization,
      offlineLocationInitialization,
      offlineReferenceDataInitialization,
    } = this.services
    await offlineReferenceDataInitialization(true)
    // Somebody may have logged in at another location since, in another window: its filters go into its own database.
    await offlineDbInitialization()
    const location = await offlineLocationInitialization()
    await offlineConfigInitialization()
    return location
  }
}
