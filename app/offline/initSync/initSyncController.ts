import { InitialSyncStatus } from '../../common/offline/initialSyncStatus'
import { lastLogin } from '../../common/offline/store/dbNameService'
import { storeOf } from '../../common/offline/store/storeOf'
import { SCREEN_MODULES } from '../../common/offline/sync/offlineConfigInitialization'
import { model } from '../../common/page/model'
import { carryOut, hasEndedSession, tellFailure } from '../failure'
import { openHome } from '../openHome'
import type { SetupServices } from '../setupServices'

/** Sees to it that the login location has had one complete first download before the launcher opens. */
export class InitSyncController {
  /** How the download ended; null before. */
  outcome: 'complete' | 'notComplete' | null = null

  constructor(private readonly services: SetupServices) {
    model(this, { services: false })
  }

  start(): void {
    void carryOut(this.services, () => this.prepare())
  }

  get progress() {
    const { showSyncInfo, savedEvents, totalEvents } = this.services.initSyncInfo
    return showSyncInfo && !this.outcome ? { savedEvents, totalEvents } : null
  }

  dashboard(): void {
    openHome(this.services.navigation, 'dashboard')
  }

  async logout(): Promise<void> {
    await this.services.sessionService.destroy()
    openHome(this.services.navigation, 'login')
  }

  private async prepare(): Promise<void> {
    const { dbNameService, navigation, offlineDbInitialization, offlineLocationInitialization } = this.services
    await offlineDbInitialization()
    const login = lastLogin(this.services)
    if (!login) throw new Error('Nobody is logged in at a location')
    const dbName = await dbNameService.getDbNameAt(login.username, login.location)
    const status = new InitialSyncStatus(this.services, dbName, login.location.uuid)
    if (status.isComplete) return this.dashboard()
    // The markers may be those of another location that was tried in the meantime.
    if (navigation.parameters.preparedFor !== login.location.uuid) await offlineLocationInitialization()
    await this.download(status)
  }

  private async download(status: InitialSyncStatus): Promise<void> {
    try {
      await this.services.offlinePull(true)
      // The download passes over a configuration that the server refuses, but no page works without its own.
      const configurations = await Promise.all(SCREEN_MODULES.map(module => storeOf(this.services).getConfig(module)))
      if (!configurations.every(Boolean)) throw this.services.constants.offlineErrorMessages.openmrsServerError
      status.record('complete')
      this.outcome = 'complete'
    } catch (failure) {
      status.record('notComplete')
      if (hasEndedSession(failure)) return
      tellFailure(this.services, failure)
      this.outcome = 'notComplete'
    }
  }
}
