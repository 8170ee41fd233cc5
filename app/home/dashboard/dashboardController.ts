import { observableRef } from 'mobx'
import type { Extension } from '../../common/appFramework/extension'
import { logOut } from '../../common/auth/leaving/logOut'
import { storeOf } from '../../common/offline/store/storeOf'
import { CLOCK_TOLERANCE, readClocksApart } from '../../common/offline/sync/clocksApart'
import { readLastSyncTime, readSyncOutcome } from '../../common/offline/sync/syncOutcome'
import { model } from '../../common/page/model'
import type { LoginLocation } from '../../common/records/metadata'
import { byDisplay } from '../../common/strategies/loginLocation'
import { latestOnly } from '../../common/util/calls/latestOnly'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { HomeServices } from '../homeServices'
import { UNINSTALL_CONFIRMED } from '../uninstalled/uninstalledController'
import { launcherInitialization } from './launcherInitialization'
import { IN_PROGRESS, type SyncStatus, syncStatus } from './syncStatus'

/** The extension point whose links are the launcher's buttons. */
const DASHBOARD = 'org.zanvik.home.dashboard'

/** The words by which a status text is drawn. */
const STYLES = { success: 'success', pending: 'pending', failed: 'fail' } as const

/** A sentence, and what it names. */
interface ClockFault {
  readonly key: string
  readonly values: Readonly<Record<string, unknown>>
}

/** The launcher: the way into the other parts of the app, and how synchronisation stands. */
export class DashboardController {
  appExtensions: readonly Extension[]
  locations: readonly LoginLocation[] = []
  private status: SyncStatus = { text: '' }
  lastSyncTime: string | null = null
  /** Why the device's clock must be wrong. What is recorded under such a clock gets wrong dates. */
  clockFault: ClockFault | undefined = undefined
  errorsInSync = false
  /** What was said of the broken file that keeps the links away. */
  private complaint: string | undefined

  constructor(
    private readonly services: HomeServices,
    inputs: { readonly initialize?: string } = {},
  ) {
    this.complaint = inputs.initialize
    this.appExtensions = this.readLinks()
    model(this, { services: false, appExtensions: observableRef, showStatus: false })
  }

  start() {
    void this.loadLocations()
    this.refresh()
    const { pageEvents } = this.services
    const endStages = pageEvents.on('schedulerStage', () => this.refresh())
    const endRuns = pageEvents.on('syncEnded', () => void this.takeMendedFile())
    return () => {
      endStages()
      endRuns()
    }
  }

  get isSyncing(): boolean | undefined {
    return this.services.syncWatch.isSyncing
  }

  get currentUser() {
    return this.services.session.currentUser
  }

  /** Under this name everything is recorded. */
  get personName(): string | undefined {
    const name = this.services.session.currentProvider?.name
    return typeof name === 'string' ? name : this.currentUser?.username
  }

  get isBusy(): boolean {
    return this.services.syncWatch.isBusy
  }

  isVisibleExtension({ exclusiveOnlineModule, exclusiveOfflineModule }: Extension): boolean {
    const isOnline = this.services.networkStatusService.isOnline()
    if (exclusiveOnlineModule) return isOnline
    return !exclusiveOfflineModule || !isOnline
  }

  get syncStatusMessage(): string {
    return this.status.text
  }

  get explanationKey(): string | undefined {
    return this.status.explanationKey
  }

  get isPWAapp(): boolean {
    return this.services.offlineService.isChromeApp()
  }

  getStatusStyleCode(): 'success' | 'pending' | 'fail' | 'inProgress' | undefined {
    const text = this.syncStatusMessage.toLowerCase()
    const found = Object.entries(STYLES).find(([word]) => text.includes(word))
    return found?.[1] ?? (text ? 'inProgress' : undefined)
  }

  /** One run, beside the periodic ones. What the last one complained of no longer holds. */
  sync(): void {
    this.services.messagingService.clearAll()
    this.services.syncWatch.sync()
    void this.showStatus()
  }

  get selectedLocationUuid(): string | undefined {
    return this.services.$zanvikCookieStore.get<{ readonly uuid: string }>(this.services.constants.locationCookieName)
      ?.uuid
  }

  /** Changes where the work is done. Whose records the device holds was settled at the login. */
  onLocationChange(uuid: string | null): void {
    const location = this.locations.find(one => one.uuid === uuid)
    if (!location) return
    this.services.sessionService.setLoginLocation(location)
    this.services.navigation.reloadPage()
  }

  changePassword(): void {
    this.services.messagingService.showMessage('error', 'CHANGE_PASSWORD_DOES_NOT_SUPPORT')
  }

  /** A page of its own removes the data: there nothing runs that would write new ones. */
  clearStorage(): void {
    const { $zanvikTranslate, clock, navigation, pageStorage } = this.services
    if (!window.confirm($zanvikTranslate.translate('DELETE_CONFIRMATION'))) return
    pageStorage.setItem(UNINSTALL_CONFIRMED, String(clock.now().getTime()))
    navigation.openPage('#/uninstalled', { replace: true })
  }

  logOut(): Promise<void> {
    return logOut(this.services)
  }

  private readLinks(): readonly Extension[] {
    return this.services.appService.getAppDescriptor()?.getExtensions(DASHBOARD, 'link') ?? []
  }

  private async takeMendedFile(): Promise<void> {
    const told = this.complaint
    if (!told) return
    this.complaint = await launcherInitialization(this.services)
    if (this.complaint !== told) this.services.messagingService.withdraw('error', told)
    this.appExtensions = this.readLinks()
  }

  private refresh(): void {
    void this.showStatus()
    void this.showErrors()
  }

  private async readStatus(): Promise<SyncStatus> {
    return this.isBusy ? IN_PROGRESS : syncStatus(this.services, readSyncOutcome(this.services)?.result)
  }

  private readonly showStatus = latestOnly(
    () => this.readStatus(),
    status => {
      this.status = status
      const last = DateUtil.parse(readLastSyncTime(this.services))
      this.lastSyncTime = DateUtil.formatDateInWords(last)
      this.clockFault = this.findClockFault(last)
    },
  )

  private findClockFault(lastSync: Date | null): ClockFault | undefined {
    const now = DateUtil.now()
    const apart = readClocksApart(this.services.offlineService)
    // The time of that synchronisation says nothing then: the clock may have been put back because it was ahead.
    if (apart) {
      const [own, server] = [apart.own, apart.server].map(DateUtil.formatDateInWords)
      const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
      return { key: 'CLOCKS_APART_KEY', values: { own, server, timeZone } }
    }
    const isBehind = Number(lastSync) > Number(now) + CLOCK_TOLERANCE
    return isBehind ? { key: 'CLOCK_BEHIND_KEY', values: { now: DateUtil.formatDateInWords(now) } } : undefined
  }

  private async showErrors(): Promise<void> {
    const [logs, refused] = await Promise.all([
      storeOf(this.services).getAllLogs(),
      this.services.eventQueue.getRefused(),
    ])
    this.errorsInSync = logs.length + refused.length > 0
  }

  private async loadLocations(): Promise<void> {
    const { locationService, spinner } = this.services
    const { data } = await spinner.forPromise(locationService.getAllByTag('Login Location'))
    this.locations = byDisplay(data.results)
  }
}
