import { observable } from 'mobx'
import { formatUrl, parseQueryParams, placesIn } from '../../common/appFramework/formatUrl'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import type { PatientSearchAnswer } from '../../common/records/patientSearch'
import { RememberedAnswers } from '../../common/strategies/rememberedAnswers'
import { known } from '../../common/util/calls/notOnDevice'
import { pause } from '../../common/util/calls/pause'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import { placeOf } from '../../common/util/settingPlaces'
import { withoutBlanks } from '../../common/util/text/text'
import type { ClinicalServices } from '../clinicalServices'
import { getPrintableHeadings } from './headings'
import { type ListedPatient, Search, type SearchType, searchTypeOf, tabKey } from './search'

/** No search answers more rows than this. */
const PAGE = 50
const ASK_AGAIN_AFTER = 20
/** Milliseconds in which nobody can hold back a press any more that was meant for what stood there before. */
const REACTION = 400

/** The query reads a record as JSON. */
const textOf = (value: unknown) => (value instanceof Object ? JSON.stringify(value) : value)

/** The store runs one search at a time, and answers one empty row meanwhile. */
async function rowsOf(ask: () => Promise<PatientSearchAnswer>): Promise<readonly ListedPatient[]> {
  const rows = (await ask()).data.pageOfResults
  if (rows.every(row => row.uuid)) return rows as readonly ListedPatient[]
  await pause(ASK_AGAIN_AFTER)
  return rowsOf(ask)
}

type Question = 'lookup' | 'recent' | 'search' | 'nothing'

/** The first screen: the hospital's lists of patients, and the search. */
export class PatientsListController {
  readonly search: Search
  /** Name of the kind of number that patients are known by. */
  primaryIdentifier: string | undefined = undefined
  /** What the list on the screen is the answer to, and what has become of asking it. */
  question: Question = 'nothing'
  answer: Load<readonly ListedPatient[]> | null = null
  private readonly counts = observable.map<SearchType, number | null>({}, { deep: false })
  private readonly queries: RememberedAnswers
  private searched = ''
  /** When the rows that were shown have last moved by themselves. */
  private movedAt = Number.NEGATIVE_INFINITY

  constructor(private readonly services: ClinicalServices) {
    const { appService, clinicalController, constants, offlineService } = services
    const searchTypes = (appService.getAppDescriptor()?.getExtensions('org.zanvik.patient.search', 'config') ?? [])
      .filter(({ offline }) => offline !== false || !offlineService.isOfflineApp())
      .map(searchTypeOf)
    this.search = new Search(constants.patientImageUrlByPatientUuid, searchTypes)
    const lastShown = searchTypes.find(each => tabKey(each) === clinicalController.currentSearchType)
    if (lastShown) this.search.switchSearchType(lastShown)
    this.queries = new RememberedAnswers(services)
    model(this, { services: false, search: false, counts: false, queries: false, searched: false, movedAt: false })
  }

  start() {
    const { search, services } = this
    const lookups = search.searchTypes.filter(({ handler }) => handler)
    search.markPatientEntry()
    void this.fetchPatients()
    for (const lookup of lookups) if (!search.isSelectedSearch(lookup)) void this.getPatientCount(lookup)
    void this.loadPrimaryIdentifier()
    const timers = lookups
      .filter(({ refreshTime }) => refreshTime > 0)
      .map(lookup => setInterval(() => this.refresh(lookup), lookup.refreshTime * 1000))
    const stopListening = services.pageEvents.on('event:synchronised', () => this.renew(lookups))
    return () => {
      stopListening()
      for (const timer of timers) clearInterval(timer)
      this.answer = null
    }
  }

  /** What stands behind a tab's title. Where nobody could be asked there is no count. */
  patientCount(searchType: SearchType): number | '...' | null {
    const count = this.counts.get(searchType)
    if (!searchType.handler || count === null) return null
    if (count === undefined) return '...'
    return this.search.showPatientCountOnSearchParameter(searchType) ? this.search.searchResults.length : count
  }

  get mayBeMore(): boolean {
    return this.question !== 'lookup' && this.search.patientsCount() >= PAGE
  }

  switchSearchType(searchType: SearchType): void {
    const isAnother = !this.search.isSelectedSearch(searchType)
    this.search.switchSearchType(searchType)
    if (isAnother) void this.fetchPatients()
  }

  type(text: string): void {
    this.search.searchParameter = text
    if (this.search.isCurrentSearchLookUp()) this.search.filterPatients()
  }

  /** The search's one hit opens at once. */
  async searchPatients(): Promise<void> {
    const { search } = this
    // At the tab between two cells of a table the server parts no words, and marks that nobody sees are letters to it.
    const text = withoutBlanks(search.searchParameter)
    if (!text) return
    search.updatePatientList([])
    this.searched = text
    if (await this.services.spinner.forAjaxPromise(this.findSearched())) this.filterPatientsAndSubmit()
  }

  filterPatientsAndSubmit(): void {
    const [only, another] = this.search.searchResults
    if (only && !another) this.forwardPatient(only)
  }

  tryAgain(): Promise<void> {
    return this.question === 'search' ? this.searchPatients() : this.fetchPatients()
  }

  /** For a press on a row. One that a refresh has just brought under the finger is not the one that was meant. */
  choose(patient: ListedPatient): void {
    if (performance.now() - this.movedAt > REACTION) this.forwardPatient(patient)
  }

  forwardPatient({ uuid, activeVisitUuid, programUuid, enrollment, forwardUrl }: ListedPatient): void {
    const { navigation, urlHelper } = this.services
    const { parameters } = navigation
    const encounterUuid = parameters.encounterUuid || 'active'
    const row = { patientUuid: uuid, visitUuid: activeVisitUuid, encounterUuid, programUuid, enrollment, forwardUrl }
    const values = { ...parameters, ...row }
    const pattern =
      forwardUrl || this.configuredAddress(values) || `#${urlHelper.routeOf(urlHelper.getPatientUrl(uuid))}`
    navigation.follow(formatUrl(pattern, values, true), { inNewWindow: Boolean(forwardUrl) })
  }

  /** Places of an address may also name what stands in the page's own. */
  private configuredAddress(values: object): string | undefined {
    const { searchType } = this.search
    const known = { ...parseQueryParams(), ...values }
    const unknown = placesIn(searchType?.forwardUrl ?? '').filter(name => !(name in known))
    for (const name of unknown)
      this.services.configFaults.tell(
        `There is no value for "{{${name}}}"`,
        `${placeOf(searchType)}.extensionParams.forwardUrl`,
      )
    return unknown.length ? undefined : searchType?.forwardUrl
  }

  async printPage(): Promise<void> {
    const { clock, constants, markup, printer } = this.services
    const { searchType, searchParameter, searchResults, activePatients } = this.search
    const layout = searchType?.printHtmlLocation
    if (!layout) return
    markup.registerFilters({ getPrintableHeadings })
    await printer.print(layout.startsWith('/') ? constants.hostURL + layout : layout, {
      search: { searchType, searchParameter, searchResults, activePatients },
      today: clock.now(),
    })
  }

  /** Answers whether it has. */
  private async findSearched(): Promise<boolean> {
    const { search, searched, services } = this
    const rows = await this.ask('search', () => rowsOf(() => services.patientService.search(searched)))
    if (!rows) return false
    search.updateSearchResults(rows)
    void this.showUnsentPhotos()
    return true
  }

  private async fetchPatients(): Promise<void> {
    const { clinicalAppConfigService, clinicalController, patientService } = this.services
    const { searchType } = this.search
    clinicalController.currentSearchType = tabKey(searchType)
    this.question = 'nothing'
    this.answer = null
    const recent = patientService.getRecentPatients?.bind(patientService)
    const days = clinicalAppConfigService.value<number>('recentPatientsDuration')
    let rows: readonly ListedPatient[] | undefined
    if (searchType?.handler) rows = await this.ask('lookup', () => this.lookUp(searchType))
    else if (searchType && recent) rows = await this.ask('recent', () => rowsOf(() => recent(days)))
    if (!rows) return
    this.search.updatePatientList(rows)
    if (searchType?.handler) this.search.filterPatients()
    void this.showUnsentPhotos()
  }

  /** The list doesn't wait for them, and does without them. */
  private async showUnsentPhotos(): Promise<void> {
    const uuids = this.search.activePatients.map(({ uuid }) => uuid)
    const photos = await this.services.patientService
      .getUnsentPhotos?.(uuids)
      .catch(failure => diagnosticLog('Photos could not be read', failure))
    if (photos) this.search.showPhotos(photos)
  }

  /** Answers nothing when it has failed, or when the screen has asked something else since. */
  private async ask(question: Question, rows: () => Promise<readonly ListedPatient[]>) {
    const answer = new Load(rows)
    this.question = question
    this.answer = answer
    this.search.noResultsMessage = null
    await answer.run()
    return this.answer === answer ? answer.value : undefined
  }

  /** Somebody may have been registered at the desk since. What was searched stays, and its one hit doesn't open now. */
  private renew(lookups: readonly SearchType[]): void {
    for (const lookup of lookups) this.refresh(lookup)
    if (this.question === 'recent') void this.refreshList()
    if (this.question === 'search') void this.refreshList(() => this.findSearched())
  }

  private refresh(lookup: SearchType): void {
    if (this.search.searchParameter) return
    void (this.search.isSelectedSearch(lookup) ? this.refreshList() : this.getPatientCount(lookup))
  }

  /** Not only the rows move the list: so does the note above it, which comes when nobody answers, and then goes. */
  private async refreshList(fetch: () => Promise<unknown> = () => this.fetchPatients()): Promise<void> {
    const look = () => [this.answer?.state === 'shown', ...this.search.searchResults.map(({ uuid }) => uuid)].join()
    const before = look()
    if (!before.startsWith('true')) this.movedAt = performance.now()
    await fetch()
    if (look() !== before) this.movedAt = performance.now()
  }

  private getPatientCount(lookup: SearchType): Promise<void> {
    return new Load(() => this.lookUp(lookup)).run()
  }

  private async lookUp(searchType: SearchType): Promise<readonly ListedPatient[]> {
    const { patientService, session, sessionService } = this.services
    const answer = await patientService.findPatients({
      q: searchType.handler,
      v: 'full',
      location_uuid: sessionService.getLoginLocationUuid(),
      provider_uuid: session.currentProvider?.uuid,
      additionalParams: textOf(searchType.additionalParams),
    })
    this.counts.set(searchType, null)
    const rows = known(answer).data as readonly ListedPatient[]
    if (rows.length === 0) await this.expectQuery(searchType)
    else this.expectColumns(searchType, rows)
    this.counts.set(searchType, rows.length)
    return rows
  }

  /** For a query that it doesn't have, the server lists nobody. Its queries are global properties. */
  private async expectQuery(searchType: SearchType): Promise<void> {
    const { configFaults, constants } = this.services
    const params = { property: searchType.handler }
    const { data: query } = await this.queries.get(constants.globalPropertyUrl, { params, asText: true })
    if (!query)
      configFaults.refuse(
        `The server has no query "${searchType.handler}"`,
        `${placeOf(searchType)}.extensionParams.searchHandler`,
      )
  }

  /** What is typed is looked for in those of the first list. */
  private expectColumns(searchType: SearchType, rows: readonly ListedPatient[]): void {
    const { searchColumns = [] } = searchType === this.search.searchTypes[0] ? searchType : {}
    for (const column of searchColumns.filter(each => each !== 'name' && !rows.some(row => each in row)))
      this.services.configFaults.tell(
        `The list has no column "${column}"`,
        `${placeOf(searchType)}.extensionParams.searchColumns`,
      )
  }

  private async loadPrimaryIdentifier(): Promise<void> {
    const { configurations } = this.services
    await configurations.load(['identifierTypesConfig'])
    this.primaryIdentifier = configurations.identifierTypesConfig()?.find(type => type.primary)?.name
  }
}
