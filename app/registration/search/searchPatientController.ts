import { observable } from 'mobx'
import type { Extension } from '../../common/appFramework/extension'
import { formatUrl } from '../../common/appFramework/formatUrl'
import { holdsPrivilege } from '../../common/auth/privileges'
import { model } from '../../common/page/model'
import { openAddress, ownPath } from '../addresses'
import type { PatientQuery } from '../patient/patientService'
import type { RegistrationServices } from '../registrationServices'
import { printScreen } from './printPatientFrame'
import type { ResultRow } from './resultRows'
import type { SearchConfig } from './searchConfig'
import { type SearchParameters, type SearchQuery, typedIn, wholeQuery } from './searchQuery'
import { SearchResults } from './searchResults'

const asksForDialog = (path: string) => new URLSearchParams(path.split('?')[1]).get('launch') === 'dialog'

/**
 * A prefix of the hospital's need not be typed. But a number that only begins or ends with the typed one is another's:
 * whoever has that may live where this device doesn't work.
 */
function hasNumber(
  { patientConfiguration: { identifierTypes } }: RegistrationServices,
  { identifier, extraIdentifiers }: ResultRow,
  typed: string,
): boolean {
  const prefixes = identifierTypes.flatMap(({ identifierSources = [] }) =>
    identifierSources.map(({ prefix }) => prefix),
  )
  const plain = (text: string | null | undefined) => (text ?? '').replace(/\s/g, '').toLowerCase()
  const meant = ['', ...prefixes].map(prefix => plain(prefix + typed))
  return [identifier, ...Object.values(extraIdentifiers)].some(number => meant.includes(plain(number)))
}

/** Finds patients. A form writes what is searched into the screen's address, and the address decides the list. */
export class SearchPatientController {
  readonly searchParameters = observable(typedIn({}))
  /** Nothing while nothing is searched. */
  results: SearchResults | undefined = undefined
  private isWritingQuery = false

  constructor(private readonly services: RegistrationServices) {
    model(this, { services: false, searchParameters: false, isWritingQuery: false })
  }

  get config(): SearchConfig {
    return this.services.initialization.look.config
  }

  start() {
    void this.followQuery()
    const stopFollowing = this.services.router.transitionService.onSuccess({ retained: 'search' }, () => {
      if (!this.isWritingQuery) void this.followQuery()
    })
    // Somebody may have been registered elsewhere since.
    const stopListening = this.services.pageEvents.on('event:synchronised', () => void this.results?.renew())
    return () => {
      stopFollowing()
      stopListening()
      this.results = undefined
    }
  }

  disableSearchButton(): boolean {
    const { name, addressFieldValue, customAttribute, programAttributeFieldValue } = this.searchParameters
    return !(name || addressFieldValue || customAttribute || programAttributeFieldValue)
  }

  async searchPatients(): Promise<void> {
    const { name, addressFieldValue, customAttribute, programAttributeFieldValue } = this.searchParameters
    const { customAttributesSearchConfig: attributes, programAttributesSearchConfig: program } = this.config
    await this.writeQuery({
      name,
      addressFieldValue,
      ...(attributes.show && { customAttribute }),
      ...(program.show &&
        programAttributeFieldValue && { programAttributeFieldName: program.field, programAttributeFieldValue }),
    })
    await this.followQuery()
  }

  /** The one patient with the number is opened at once. Back then shows that patient in the list, and stays there. */
  async searchById(): Promise<void> {
    const { registrationNumber } = this.searchParameters
    const { addressSearchResultsConfig, personSearchResultsConfig, ...config } = this.config
    if (!registrationNumber) return
    await this.writeQuery({
      registrationNumber,
      programAttributeFieldName: config.programAttributesSearchConfig.field,
      patientAttributes: config.customAttributesSearchConfig.fields,
      addressSearchResultsConfig,
      personSearchResultsConfig,
    })
    const found = await this.services.spinner.forAjaxPromise(this.followQuery())
    const [only, ...others] = found && found === this.results ? found.rows : []
    if (only && others.length === 0 && hasNumber(this.services, only, registrationNumber))
      openAddress(this.services, this.addressOf(config.searchByIdForwardUrl, only))
  }

  addressOf(url: string | undefined, { uuid }: ResultRow): string {
    return formatUrl(url ?? '', { patientUuid: uuid })
  }

  doExtensionAction({ url, label }: Extension, row: ResultRow): void {
    const address = this.addressOf(url, row)
    const path = ownPath(address)
    if (label === 'Print' && path && asksForDialog(path)) void printScreen(this.services, path)
    else openAddress(this.services, address)
  }

  private isUserPrivilegedForSearch(): boolean {
    const { constants, session } = this.services
    const { viewPatientsPrivilege, editPatientsPrivilege, addVisitsPrivilege, deleteVisitsPrivilege } = constants
    return [viewPatientsPrivilege, editPatientsPrivilege, addVisitsPrivilege, deleteVisitsPrivilege].some(name =>
      holdsPrivilege(session.currentUser?.privileges ?? [], name),
    )
  }

  private async writeQuery(query: SearchQuery): Promise<void> {
    this.isWritingQuery = true
    try {
      await this.services.navigation.go('search', wholeQuery(query))
    } finally {
      this.isWritingQuery = false
    }
  }

  private async followQuery(): Promise<SearchResults | undefined> {
    const { initialization, messagingService, navigation, patientService } = this.services
    this.results = undefined
    if (!this.isUserPrivilegedForSearch()) {
      messagingService.showMessage('error', 'REGISTRATION_INSUFFICIENT_PRIVILEGE')
      return undefined
    }
    Object.assign(this.searchParameters, typedIn(navigation.parameters), this.withoutHidden())
    const query = this.query()
    if (!query) return undefined
    // Until then the screen may stand as it looked last, and the hospital may have changed what is searched.
    const search = (page: PatientQuery) =>
      initialization.complete().then(() => patientService.search({ ...this.searchedFields(), ...page }))
    const results: SearchResults = new SearchResults({ search }, query, () => this.results === results)
    this.results = results
    await results.firstPage.run()
    return results
  }

  /** An old address may name what the hospital no longer asks for. It would narrow the search, and nobody could see why. */
  private withoutHidden(): Partial<SearchParameters> {
    const { addressSearchConfig, customAttributesSearchConfig, programAttributesSearchConfig } = this.config
    return {
      ...(!addressSearchConfig.show && { addressFieldValue: '' }),
      ...(!customAttributesSearchConfig.show && { customAttribute: '' }),
      ...(!programAttributesSearchConfig.show && { programAttributeFieldValue: '' }),
    }
  }

  private searchedFields(): PatientQuery {
    const { config } = this
    return {
      addressFieldName: config.addressSearchConfig.field,
      customAttributeFields: config.customAttributesSearchConfig.fields,
      programAttributeFieldName: config.programAttributesSearchConfig.field,
      addressSearchResultsConfig: config.addressSearchResultsConfig,
      patientSearchResultsConfig: config.personSearchResultsConfig,
    }
  }

  /** Blanks around a text come from a tablet's keyboard or a scanner, and are no part of it. */
  private query(): PatientQuery | undefined {
    const typed = (key: keyof typeof this.searchParameters) => this.searchParameters[key].trim() || undefined
    const identifier = typed('registrationNumber')
    if (identifier) return { identifier, filterOnAllIdentifiers: this.config.extraIdentifierTypes.length > 0 }
    const texts = {
      query: typed('name'),
      addressFieldValue: typed('addressFieldValue'),
      customAttributeValue: typed('customAttribute'),
      programAttributeFieldValue: typed('programAttributeFieldValue'),
    }
    return Object.values(texts).some(Boolean) ? texts : undefined
  }
}
