import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { Database } from '../localStore'
import type { StoreWorker } from './storeWorker'

/**
 * The patient search of the browser app. It runs one search at a time, and tells who comes meanwhile by an empty
 * record.
 */
export class OfflineSearchDbService {
  private database: Database | undefined
  private searching = false

  constructor(private readonly services: { readonly storeWorker: Pick<StoreWorker, 'call'> }) {}

  init(database: Database): void {
    this.database = database
  }

  /**
   * The browser compiles the search's code when it first runs, which takes ten times as long as a search. So that this
   * doesn't fall on the first letters that a clerk types, a page that searches looks for its newest patient as soon as
   * its first screen stands.
   */
  async rehearse(): Promise<void> {
    const search = (parameters: PatientSearchParameters) =>
      this.services.storeWorker.call('search', [parameters], this.database)
    try {
      const [newest] = (await search({})).data.pageOfResults
      if (newest)
        await search({ q: `${newest.givenName ?? ''} ${newest.identifier ?? ''}`, addressFieldName: 'cityVillage' })
    } catch (failure) {
      diagnosticLog('The patient search failed', failure)
    }
  }

  async search(parameters: PatientSearchParameters): Promise<PatientSearchAnswer> {
    if (this.searching) return { data: { pageOfResults: [{}] } }
    this.searching = true
    try {
      return await this.services.storeWorker.call('search', [parameters], this.database)
    } catch (failure) {
      diagnosticLog('The patient search failed', failure)
      throw failure
    } finally {
      this.searching = false
    }
  }
}
