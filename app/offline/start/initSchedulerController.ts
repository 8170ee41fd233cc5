import { storeOf } from '../../common/offline/store/storeOf'
import { BrokenFile } from '../../common/util/brokenFile'
import { carryOut, failureText } from '../failure'
import { openHome } from '../openHome'
import type { SetupServices } from '../setupServices'

/** Gets ready what the login needs. A device that has it all does so without a network. */
export class InitSchedulerController {
  constructor(private readonly services: SetupServices) {}

  start(): void {
    void carryOut(this.services, async () => {
      await this.openDatabases()
      await this.download()
      openHome(this.services.navigation, 'login')
    })
  }

  private async openDatabases(): Promise<void> {
    const { constants, offlineDbInitialization, sessionService } = this.services
    try {
      await offlineDbInitialization().catch(failure => this.openByNewRule(failure))
    } catch (failure) {
      // Without the last login the next attempt needs no such rule, and can download it.
      if (failure === constants.offlineErrorMessages.dbNameConditionNotPresent) sessionService.forgetLogin()
      throw failure
    }
  }

  /** No page opens with a broken rule for the databases, so no synchronisation would ever bring the mended one. */
  private async openByNewRule(failure: unknown): Promise<void> {
    if (!(failure instanceof BrokenFile)) throw failure
    await this.services.offlineConfigInitialization().catch(() => Promise.reject(failure))
    await this.services.offlineDbInitialization()
  }

  private async download(): Promise<void> {
    try {
      await this.loadConfiguration()
      await this.loadLoginData()
    } catch (failure) {
      // The login tells it to those who get there without locations.
      this.services.offlineService.setItem('networkError', failureText(this.services, failure))
      throw failure
    }
  }

  private async loadConfiguration(): Promise<void> {
    const { offlineConfigInitialization, offlineService } = this.services
    const severalLocations = offlineService.getItem('allowMultipleLoginLocation')
    const isRefused = severalLocations !== null && !severalLocations
    if (!isRefused && !(await storeOf(this.services).getConfig('dbNameCondition'))) await offlineConfigInitialization()
  }

  private async loadLoginData(): Promise<void> {
    if (!(await storeOf(this.services).getReferenceData('LoginLocations')))
      await this.services.offlineReferenceDataInitialization(false)
  }
}
