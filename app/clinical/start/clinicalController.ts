import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import { model } from '../../common/page/model'
import type { ProviderSources } from '../../common/strategies/encounterProviders'
import type { ClinicalAppConfigService } from '../clinicalAppConfigService'
import type { ClinicalParameters } from '../clinicalParameters'

interface Connectivity {
  readonly locales?: readonly { readonly locale: string; readonly css: string }[]
}

interface Services extends Pick<RuntimeServices, 'session'>, Pick<ProviderSources, '$zanvikCookieStore' | 'constants'> {
  readonly clinicalAppConfigService: ClinicalAppConfigService
}

/** What all screens of the clinical page share. */
export class ClinicalController {
  /** The open state and its parameters, for views that follow them. */
  stateName = ''
  parameters: Partial<ClinicalParameters> = {}
  showControlPanel = false
  /** Tells which tab the patient list showed last. */
  currentSearchType: string | undefined = undefined

  constructor(private readonly services: Services) {
    model(this, { services: false })
  }

  arrive(stateName: string, parameters: Partial<ClinicalParameters>): void {
    if (parameters.patientUuid !== this.parameters.patientUuid) this.collapseControlPanel()
    this.stateName = stateName
    this.parameters = parameters
  }

  retrospectiveClass(): boolean {
    return this.services.session.retrospectiveDate !== null
  }

  /** What is entered counts for the encounter that was opened to be edited, or for the day that was chosen; not for now. */
  get isDatedBack(): boolean {
    return Boolean(this.parameters.encounterUuid) || this.services.session.retrospectiveDate !== null
  }

  /** The name of the colleague whom the user records for. An encounter that is edited keeps its own. */
  actedFor(): string | undefined {
    const { $zanvikCookieStore, constants } = this.services
    if (this.parameters.encounterUuid) return undefined
    return $zanvikCookieStore.get<{ readonly value?: string }>(constants.grantProviderAccessDataCookieName)?.value
  }

  toggleControlPanel(): void {
    this.showControlPanel = !this.showControlPanel
  }

  collapseControlPanel(): void {
    this.showControlPanel = false
  }

  /** Names the styles of the network's banner for the user's language. */
  getLocaleCSS(): string {
    const { clinicalAppConfigService, session } = this.services
    const locales = clinicalAppConfigService.value<Connectivity>('networkConnectivity')?.locales ?? []
    const language = session.currentUser?.userProperties.defaultLocale
    return locales.findLast(({ locale }) => locale === language)?.css ?? 'offline-language-english'
  }
}
