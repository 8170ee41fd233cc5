import { emptyLabResults, type RawLabResults } from '../../../domain/results/labAccessions'
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { Envelope } from '../../../records/common'

export class OfflineLabOrderResultsService {
  constructor(private readonly services: StoreChoice) {}

  async getLabOrderResultsForPatient(query: { readonly patientUuid: string }): Promise<Envelope<RawLabResults>> {
    const isAndroidApp = this.services.offlineService.isAndroidApp()
    const stored = await storeOf(this.services).getLabOrderResultsForPatient(isAndroidApp ? query.patientUuid : query)
    return { data: (stored?.results as RawLabResults | undefined) ?? emptyLabResults() }
  }
}
