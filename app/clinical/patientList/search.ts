import type { Extension } from '../../common/appFramework/extension'
import { model } from '../../common/page/model'
import { copied, placeOf } from '../../common/util/settingPlaces'
import { holds } from '../../common/util/text/text'

/** One tab of the patient list. */
export interface SearchType {
  readonly id?: string
  readonly name?: string
  readonly display?: string
  readonly translationKey?: string
  /** Name of the server's query that a lookup lists. A tab without one searches. */
  readonly handler?: string
  readonly forwardUrl?: string
  readonly params?: unknown
  /** Seconds; 0 for never. */
  readonly refreshTime: number
  readonly view: string
  readonly showPrint: boolean
  readonly printHtmlLocation: string | null
  readonly additionalParams?: unknown
  readonly searchColumns?: readonly string[]
}

export function searchTypeOf(extension: Extension): SearchType {
  const { id, label, extensionParams = {} } = extension
  const { searchHandler, searchParams, ...settings } = extensionParams
  const defaults = { refreshTime: 0, view: 'tile', showPrint: false, printHtmlLocation: null }
  return copied(extension, {
    ...defaults,
    ...settings,
    id,
    name: label,
    handler: searchHandler as string,
    params: searchParams,
  })
}

/** What tells a tab from the others: an `id` may be missing, or shared. */
export const tabKey = (searchType: SearchType | undefined) => placeOf(searchType) ?? searchType?.id

/** A row of a search, or of a lookup, which has whichever columns its query gives. */
export interface ListedPatient {
  readonly uuid: string
  readonly name?: string
  readonly givenName?: string | null
  readonly familyName?: string | null
  readonly identifier?: string | null
  readonly display?: string
  readonly image?: string
  readonly activeVisitUuid?: string | null
  readonly hasBeenAdmitted?: boolean | string
  readonly forwardUrl?: string | null
  readonly programUuid?: string | null
  readonly enrollment?: string | null
  readonly [column: string]: unknown
}

/** The tabs of a list of patients, what is typed, and who is shown. */
export class Search {
  searchType: SearchType | undefined
  searchParameter = ''
  activePatients: readonly ListedPatient[] = []
  searchResults: readonly ListedPatient[] = []
  noResultsMessage: string | null = null
  /** Those of the first tab serve all. */
  readonly searchColumns: readonly string[]
  /** Counts the requests for the focus. */
  startPatientSearch = 0

  constructor(
    private readonly imageAddress: string,
    readonly searchTypes: readonly SearchType[] = [],
  ) {
    this.searchType = searchTypes[0]
    this.searchColumns = this.searchType?.searchColumns ?? ['identifier', 'name']
    model(this)
  }

  switchSearchType(searchType: SearchType): void {
    this.noResultsMessage = null
    if (!this.isSelectedSearch(searchType)) {
      this.searchParameter = ''
      this.updatePatientList([])
      this.searchType = searchType
    }
    this.markPatientEntry()
  }

  markPatientEntry(): void {
    this.startPatientSearch++
  }

  updatePatientList(rows: readonly ListedPatient[]): void {
    this.activePatients = rows.map(row => this.prepared(row))
    this.searchResults = this.activePatients
  }

  updateSearchResults(rows: readonly ListedPatient[]): void {
    this.updatePatientList(rows)
    this.noResultsMessage = rows.length === 0 && this.searchParameter ? 'No results found' : null
  }

  /** The list may have changed since the photos were asked for. */
  showPhotos(photos: ReadonlyMap<string, string>): void {
    if (photos.size === 0) return
    const [all, shown] = [this.activePatients, this.searchResults]
    const withPhotos = new Map(all.map(row => [row, { ...row, image: photos.get(row.uuid) ?? row.image }]))
    this.activePatients = [...withPhotos.values()]
    this.searchResults = shown.map(row => withPhotos.get(row) ?? row)
  }

  patientsCount = () => this.activePatients.length
  hasSingleActivePatient = () => this.patientsCount() === 1

  filterPatients(isWanted = ({ display }: ListedPatient) => holds(display ?? '', this.searchParameter)): void {
    this.searchResults = this.searchParameter ? this.activePatients.filter(isWanted) : this.activePatients
  }

  filterPatientsByIdentifier(): void {
    this.filterPatients(({ identifier }) => holds(String(identifier ?? ''), this.searchParameter))
  }

  isSelectedSearch = (searchType: SearchType) => this.searchType === searchType
  isCurrentSearchLookUp = () => Boolean(this.searchType?.handler)
  isTileView = () => this.searchType?.view === 'tile'
  isTabularView = () => this.searchType?.view === 'tabular'
  showPatientCountOnSearchParameter = (searchType: SearchType) =>
    this.isSelectedSearch(searchType) && this.isCurrentSearchLookUp() && this.searchParameter !== ''

  private prepared(row: ListedPatient): ListedPatient {
    const name = row.name || [row.givenName, row.familyName].filter(Boolean).join(' ')
    const named: ListedPatient = name ? { ...row, name } : row
    const display = this.searchColumns.map(column => named[column] ?? '').join(' - ')
    return { ...named, display, image: this.imageAddress + encodeURIComponent(row.uuid) }
  }
}
