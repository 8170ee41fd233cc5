import { holdsPrivilege } from '../../common/auth/privileges'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import type { Envelope, Results } from '../../common/records/common'
import type { LoginLocation } from '../../common/records/metadata'
import type { ProviderRecord } from '../../common/records/user'
import { byDisplay } from '../../common/strategies/loginLocation'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../clinicalServices'

/** The provider whom the user records for. Empty for the user's own. */
interface ActedFor {
  readonly value?: string
  readonly uuid?: string
}

const A_DAY = { path: '/', expires: 1 }
const A_DATE = /^\d{4}-\d\d-\d\d$/

/** Where, for whom and for which day the user records; and the dialog that changes it. */
export class PatientListHeaderController {
  isOpen = false
  readonly locations = new Load(() => this.loadLocations())
  selectedLocationUuid: string | null = null
  /** What stands in the provider's field, and who was picked there. */
  encounterProvider = ''
  selectedProvider: ActedFor = {}
  /** "OK" was pressed with something wrong. */
  isRefused = false
  /** "OK" was pressed, and not left since: a name that is found only now goes through. */
  isPressed = false
  date = ''
  /** The field shows part of a day, of which `date` knows nothing. */
  isDateHalfTyped = false
  /** The day on which the dialog was opened, which may have ended since. */
  private today = ''

  constructor(private readonly services: ClinicalServices) {
    model(this, { services: false, locations: false })
  }

  may(privilege: 'locationPickerPrivilege' | 'onBehalfOfPrivilege' | 'retrospectivePrivilege'): boolean {
    const { constants, session } = this.services
    return holdsPrivilege(session.currentUser?.privileges ?? [], constants[privilege])
  }

  get isOffered(): boolean {
    const mayChange =
      this.may('locationPickerPrivilege') || this.may('onBehalfOfPrivilege') || this.may('retrospectivePrivilege')
    return mayChange && this.getTitle() !== ''
  }

  getTitle(): string {
    const day = DateUtil.formatDateWithoutTime(this.services.retrospectiveEntryService.getRetrospectiveDate())
    return [this.location()?.name, this.actedFor().value, day].filter(Boolean).join(',')
  }

  maxStartDate(): string {
    return DateUtil.getDateWithoutTime(DateUtil.today()) ?? ''
  }

  /** The picker offers no later day than today, but one can be typed. */
  get isDateWrong(): boolean {
    const isDay = A_DATE.test(this.date) && this.date <= this.maxStartDate()
    return this.isDateHalfTyped || (this.date !== '' && !isDay)
  }

  /** A name that was typed and not picked is nobody's, and the records would go under the user's own. */
  get isProviderUnknown(): boolean {
    return this.encounterProvider.trim() !== '' && this.encounterProvider !== this.selectedProvider.value
  }

  popUpHandler(): void {
    const day = this.services.retrospectiveEntryService.getRetrospectiveDate()
    this.today = this.maxStartDate()
    this.date = (day && DateUtil.getDateWithoutTime(day)) || this.today
    this.isDateHalfTyped = false
    this.selectedProvider = this.actedFor()
    this.encounterProvider = this.selectedProvider.value ?? ''
    this.selectedLocationUuid = this.location()?.uuid ?? null
    this.isRefused = false
    this.isPressed = false
    this.isOpen = true
    void this.locations.run()
  }

  closePopUp(): void {
    this.isOpen = false
  }

  getProviderList(term: string) {
    return this.services.providerService.search(term)
  }

  getProviderDataResults({ data }: Envelope<Results<ProviderRecord>>): Required<ActedFor>[] {
    return data.results.map(({ uuid, display, person }) => ({
      value: (person as { display?: string } | null)?.display ?? display ?? '',
      uuid,
    }))
  }

  providerSelected({ value = '', uuid }: ActedFor): void {
    this.selectedProvider = { value, uuid }
    this.encounterProvider = value
    if (this.isPressed) void this.windowReload()
  }

  /** What is left of a name that was picked is nobody's, and goes. What is typed or pasted over it is another. */
  clearProvider(text: string): void {
    const isPickLost = this.selectedProvider.value !== undefined && text !== this.selectedProvider.value
    const isRest = text.length > 1 && this.selectedProvider.value?.startsWith(text)
    this.encounterProvider = isPickLost && isRest ? '' : text
    if (isPickLost) this.selectedProvider = {}
  }

  /** Every screen starts again in the new context. */
  async windowReload(): Promise<void> {
    this.isPressed = true
    this.isRefused = this.isDateWrong || this.isProviderUnknown
    if (this.isRefused) return
    this.closePopUp()
    if (!(await this.services.consultationGuard.mayLeave())) return
    const { $zanvikCookieStore, constants, navigation, retrospectiveEntryService } = this.services
    retrospectiveEntryService.resetRetrospectiveEntry(this.date === this.today ? undefined : this.date)
    $zanvikCookieStore.put(constants.grantProviderAccessDataCookieName, this.selectedProvider, A_DAY)
    const chosen = this.locations.value?.find(({ uuid }) => uuid === this.selectedLocationUuid)
    if (chosen) this.services.sessionService.setLoginLocation(chosen)
    navigation.reloadPage()
  }

  private location() {
    const { $zanvikCookieStore, constants } = this.services
    return $zanvikCookieStore.get<{ readonly name: string; readonly uuid: string }>(constants.locationCookieName)
  }

  private actedFor(): ActedFor {
    const { $zanvikCookieStore, constants } = this.services
    return $zanvikCookieStore.get<ActedFor>(constants.grantProviderAccessDataCookieName) ?? {}
  }

  private async loadLocations(): Promise<readonly LoginLocation[]> {
    return byDisplay((await this.services.locationService.getAllByTag('Login Location')).data.results)
  }
}
