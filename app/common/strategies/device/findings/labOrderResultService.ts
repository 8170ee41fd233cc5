import type { LabResults } from '../../../domain/results/labAccessions'
import type { ConfigurationDomainService, LabResultDomainService, LabResultQuery } from '../../domainServices'
import { LabResultsInOrder, PATIENT_IS_MANDATORY } from '../../labOrderResults'
import type { OfflineLabOrderResultsService } from './offlineLabOrderResultsService'

interface Services {
  readonly configurationService: ConfigurationDomainService
  readonly offlineLabOrderResultsService: OfflineLabOrderResultsService
}

export class LabOrderResultService implements LabResultDomainService {
  private readonly inOrder: LabResultsInOrder

  constructor(private readonly services: Services) {
    this.inOrder = new LabResultsInOrder(services.configurationService)
  }

  /** All stored results of the patient, whichever visits are asked for. */
  async getAllForPatient(query: LabResultQuery): Promise<LabResults> {
    const { patientUuid } = query
    if (!patientUuid) throw PATIENT_IS_MANDATORY
    const { data } = await this.services.offlineLabOrderResultsService.getLabOrderResultsForPatient({
      ...query,
      patientUuid,
    })
    return this.inOrder.of(data, query)
  }
}
