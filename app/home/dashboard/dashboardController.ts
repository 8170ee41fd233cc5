import type { Extension } from '../../common/appFramework/extension'
import { logOut } from '../../common/auth/logOut'
import { storeOf } from '../../common/offline/store/storeOf'
import { list, model } from '../../common/page/model'
import type { LoginLocation } from '../../common/records/metadata'
import type { SchedulerStage } from '../../common/records/sync'
import { DateUtil } from '../../common/util/dateUtil'
import { latestOnly } from '../../common/util/latestOnly'
import type { HomeServices } from '../homeServices'
import { byDisplay } from '../locations'
import { UNINSTALL_CONFIRMED } from '../uninstalled/uninstalledController'
import { IN_PROGRESS, syncStatus } from './syncStatus'

/** The extension point whose links are the launcher's buttons. */
export const DASHBOARD = 'org.zanvik.home.dashboard'

const STYLES = { success: 'success', pending: 'pending', failed: 'fail' } as const
const TIME = 'dddd, MMMM Do YYYY, HH:mm:ss'
const A_WEEK = { path: '/', expires: 7 }

/** The launcher: the way into the other parts of the app, and how synchronisation stands. */
export class DashboardController {
  readonly appExtensions: readonly Extension[]
  readonly locations = list<LoginLocation>()
  /** Unset until the first stage of a synchronisation is heard of. */
  isSyncing: boolean | undefined = undefined
  /** The button was pressed, and its run has not begun yet. */
  isStarting = false
  syncStatusMessage = ''
  lastSyncTime: string | null = null
  errorsInSync = false

  constructor(private readonly services: HomeServices) {
    this.appExtensions = services.appService.getAppDescriptor()?.getExtensions(DASHBOARD, 'link') ?? []
    model(this, { services: false, appExtensions: false, locations: false, showStatus: false })
  }

  start() {
    void this.loadLocations()
    void this.refresh()
    return this.services.pageEvents.on('schedulerStage', (stage, restart) => this.hearStage(stage, restart))
  }

  get isBusy(): boolean {
    return this.isStarting || this.isSyncing === true
  }

  isVisibleExtension({ exclusiveOnlineModule, exclusiveOfflineModule }: Extension): boolean {
    const isOnline = this.services.networkStatusService.isOnline()
    if (exclusiveOnlineModule) return isOnline
    return !exclusiveOfflineModule || !isOnline
  }

  get isPWAapp(): boolean {
    return this.services.offlineService.isChromeApp()
  }

  get statusStyleCode(): 'success' | 'pending' | 'fail' | 'inProgress' | undefined {
    const text = this.syncStatusMessage.toLowerCase()
    const found = Object.entries(STYLES).find(([word]) => text.includes(word))
    return found?.[1] ?? (text ? 'inProgress' : undefined)
  }

  /** One run, beside the periodic ones. */
  sync(): void {
    this.isStarting = true
    void this.showStatus()
    this.services.schedulerService.sync(this.services.constants.syncButtonConfiguration)
  }

  get selectedLocationUuid(): string | undefined {
    return this.services.$zanvikCookieStore.get<{ readonly uuid: string }>(this.services.constants.locationCookieName)?.uuid
  }

  /** Changes where the work is done. Whose records the device holds was settled at the login. */
  onLocationChange(uuid: string | null): void {
    const location = this.locations.find(one => one.uuid === uuid)
    if (!location) return
    const { $zanvikCookieStore, constants, navigation } = this.services
    $zanvikCookieStore.put(constants.locationCookieName, { name: location.display, uuid: location.uuid }, A_WEEK)
    navigation.reloadPage()
  }

  changePassword(): void {
    this.services.messagingService.showMessage('error', 'CHANGE_PASSWORD_DOES_NOT_SUPPORT')
  }

  /** A page of its own removes the data: there nothing runs that would write new ones. */
  clearStorage(question: string): void {
    const { navigation, pageStorage } = this.services
    if (!window.confirm(question)) return
    pageStorage.setItem(UNINSTALL_CONFIRMED, 'true')
    navigation.openPage('index.html#/uninstalled')
  }

  logOut(): Promise<void> {
    return logOut(this.services)
  }

  private hearStage(stage: SchedulerStage, restart?: boolean): void {
    const { schedulerService } = this.services
    this.isStarting = false
    this.isSyncing = stage !== null
    if (restart) {
      schedulerService.stopSync()
      schedulerService.sync()
    }
    void this.refresh()
  }

  /** What cannot be read leaves what is shown as it is. */
  private async refresh(): Promise<void> {
    await Promise.allSettled([this.showStatus(), this.showErrors()])
  }

  private readonly showStatus = latestOnly(
    async () => (this.isBusy ? IN_PROGRESS : syncStatus(this.services)),
    text => {
      this.syncStatusMessage = text
      this.lastSyncTime = DateUtil.getDateTimeInSpecifiedFormat(this.services.offlineService.getItem<string>('lastSyncTime'), TIME)
    },
  )

  private async showErrors(): Promise<void> {
    this.errorsInSync = (await storeOf(this.services).getAllLogs()).length > 0
  }

  private async loadLocations(): Promise<void> {
    const { locationService, spinner } = this.services
    const [answer] = await Promise.allSettled([spinner.forPromise(locationService.getAllByTag('Login Location'))])
    if (answer.status === 'fulfilled') this.locations.push(...byDisplay(answer.value.data.results))
  }
}
