import type { PatientSearchAnswer, PatientSearchParameters } from '../../records/patientSearch'
import type { StoreWorker } from './storeWorker'

/** The patient search of the browser app. It runs one search at a time, and tells who comes meanwhile by an empty record. */
export class OfflineSearchDbService {
  private searching = false

  constructor(private readonly services: { readonly storeWorker: Pick<StoreWorker, 'call'> }) {}

  async search(parameters: PatientSearchParameters): Promise<PatientSearchAnswer> {
    if (this.searching) return { data: { pageOfResults: [{}] } }
    this.searching = true
    try {
      return await this.services.storeWorker.call('search', [parameters])
    } finally {
      this.searching = false
    }
  }
}
