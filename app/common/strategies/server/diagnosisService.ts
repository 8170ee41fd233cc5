/*
 * Reads a patient's diagnoses and sorts them into past ones and those saved in the current
 * encounter. The sorting is left to the mapper, which gets its settings from the page
 * configuration in the services. Searches for a term, the deletion and the concept set are single
 * requests whose answers go back as they come.
 */
import { diagnosisMapperOf, type PageConfiguration } from '../../domain/diagnosisMapper'
import { hasList, isList } from '../../page/http/answers'
import type { Results } from '../../records/common'
import type { DiagnosisRecord } from '../../records/encounter'
import type { ConceptRecord } from '../../records/metadata'
import { mostFound } from '../../util/constants/mostFound'
import type { ConsultationDiagnoses, DiagnosisDomainService } from '../domainServices'
import type { ServerServices } from './serverServices'

/**
 * A get is all that is asked of http, as each request here is a GET, the deletion included.
 */
interface Services extends Pick<ServerServices, 'constants'>, PageConfiguration {
  readonly http: Pick<ServerServices['http'], 'get'>
}

export class DiagnosisService implements DiagnosisDomainService {
  constructor(private readonly services: Services) {}

  /**
   * Without a visit the request names the patient alone, and an answer that isn't a list is not
   * accepted.
   */
  getDiagnoses(patientUuid: string, visitUuid?: string) {
    const { constants, http } = this.services
    const params = { patientUuid, visitUuid }
    return http.get<readonly DiagnosisRecord[]>(constants.zanvikDiagnosisUrl, { params, accepts: isList })
  }

  /**
   * The limit caps how many matches are asked for, so a short term may have more than the caller
   * sees.
   */
  getAllFor(term: string) {
    const { constants, http } = this.services
    return http.get(constants.emrapiConceptUrl, { params: { term, limit: mostFound.diagnoses } })
  }

  deleteDiagnosis(obsUuid: string) {
    const { constants, http } = this.services
    return http.get(constants.zanvikDeleteDiagnosisUrl, { params: { obsUuid } })
  }

  /**
   * The set is looked up by its code within a mapping source, not by its name. Both parameters are
   * needed, as a code has a meaning only within its source.
   */
  getDiagnosisConceptSet() {
    const { constants, http } = this.services
    const params = {
      v: 'custom:(uuid,name,setMembers)',
      code: constants.diagnosisConceptSet,
      source: constants.emrapiConceptMappingSource,
    }
    return http.get<Results<ConceptRecord>>(constants.conceptUrl, { params, accepts: hasList('results') })
  }

  /**
   * Both lists are drawn from one answer for the whole patient, so they fit together. The
   * encounter's identifier is what divides them, and it goes to the mapper even if it is missing.
   */
  async getPastAndCurrentDiagnoses(patientUuid: string, encounterUuid?: string | null): Promise<ConsultationDiagnoses> {
    const { data } = await this.getDiagnoses(patientUuid)
    const mapper = diagnosisMapperOf(this.services)
    const all = mapper.mapDiagnoses(data)
    return {
      pastDiagnoses: mapper.mapPastDiagnosis(all, encounterUuid),
      savedDiagnosesFromCurrentEncounter: mapper.mapSavedDiagnosesFromCurrentEncounter(all, encounterUuid),
    }
  }

  async populateDiagnosisInformation<T extends { readonly encounterUuid?: string | null }>(
    patientUuid: string,
    consultation: T,
  ) {
    // Changes the caller's consultation and answers that same object. The lists are awaited before
    // anything is assigned, so a failed request leaves it as it was.
    return Object.assign(consultation, await this.getPastAndCurrentDiagnoses(patientUuid, consultation.encounterUuid))
  }
}
