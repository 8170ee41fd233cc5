import { observableRef } from 'mobx'
import { Load, stateAfter } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import type { PatientQuery, PatientService } from '../patient/patientService'
import { ignoresProgram, pageOf, type ResultRow } from './resultRows'

/** The patients of one search, page by page. The next search has a list of its own, which no late answer can reach. */
export class SearchResults {
  readonly firstPage: Load<ResultRow[]>
  nextPageLoading = false
  /** Why the list ends before its end. */
  nextPageFailure: ReturnType<typeof stateAfter> | undefined = undefined
  noMoreResultsPresent = false
  private laterRows: readonly ResultRow[] = []
  /** Rows that came a second time. */
  private skipped = 0
  private renewals = 0

  constructor(
    private readonly patients: Pick<PatientService, 'search'>,
    readonly query: PatientQuery,
    private readonly isWanted: () => boolean,
  ) {
    this.firstPage = new Load(() => pageOf(patients, query, isWanted))
    model(this, { patients: false, query: false, isWanted: false, laterRows: observableRef })
  }

  get rows(): readonly ResultRow[] {
    return [...(this.firstPage.value ?? []), ...this.laterRows]
  }

  get ignoresProgram(): boolean {
    return ignoresProgram(this.query, this.rows)
  }

  get canPage(): boolean {
    return this.firstPage.state === 'shown' && !this.noMoreResultsPresent
  }

  /** Begins the list anew. The first patients stay on the screen until then. */
  async renew(): Promise<void> {
    await this.firstPage.refresh()
    this.laterRows = []
    this.skipped = 0
    this.noMoreResultsPresent = false
    this.renewals++
  }

  async nextPage(): Promise<void> {
    if (this.nextPageLoading || !this.canPage) return
    this.nextPageLoading = true
    this.nextPageFailure = undefined
    try {
      const page = await this.pageAfterRows()
      // Patients who were downloaded meanwhile push the end of one page onto the next.
      const listed = new Set(this.rows.map(({ uuid }) => uuid))
      this.skipped += page.filter(({ uuid }) => listed.has(uuid)).length
      this.laterRows = [...this.laterRows, ...page.filter(({ uuid }) => !listed.has(uuid))]
      this.noMoreResultsPresent = page.length === 0
    } catch (failure) {
      this.nextPageFailure = stateAfter(failure)
      throw failure
    } finally {
      this.nextPageLoading = false
    }
  }

  /** A page of the list that was there before a renewal would leave a gap in the new one. */
  private async pageAfterRows(): Promise<readonly ResultRow[]> {
    const { isWanted, patients, query, renewals } = this
    const page = await pageOf(patients, { ...query, offset: this.rows.length + this.skipped }, isWanted)
    return renewals === this.renewals ? page : this.pageAfterRows()
  }
}
