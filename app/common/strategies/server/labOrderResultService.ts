import type { RawLabResults } from '../../domain/results/labAccessions'
import { hasList } from '../../page/http/answers'
import type { ConfigurationDomainService, LabResultDomainService, LabResultQuery } from '../domainServices'
import { LabResultsInOrder, PATIENT_IS_MANDATORY } from '../labOrderResults'
import type { ServerServices } from './serverServices'

export class LabOrderResultService implements LabResultDomainService {
  private readonly inOrder: LabResultsInOrder

  constructor(
    private readonly services: ServerServices & { readonly configurationService: ConfigurationDomainService },
  ) {
    this.inOrder = new LabResultsInOrder(services.configurationService)
  }

  async getAllForPatient(query: LabResultQuery) {
    const { constants, http } = this.services
    const { patientUuid, numberOfVisits, visitUuids } = query
    const isForVisits = Boolean(visitUuids?.length)
    if (!isForVisits && !patientUuid) throw PATIENT_IS_MANDATORY
    const params = isForVisits ? { visitUuids } : { patientUuid, numberOfVisits: numberOfVisits || undefined }
    const { data } = await http.get<RawLabResults>(constants.zanvikLabOrderResultsUrl, {
      params,
      accepts: hasList('results'),
    })
    return this.inOrder.of(data, query)
  }
}
