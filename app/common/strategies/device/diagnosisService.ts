import type { Envelope } from '../../records/common'
import type { DiagnosisRecord } from '../../records/encounter'
import { compareValues } from '../../util/compareValues'
import type { ConsultationDiagnoses, DiagnosisDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'
import type { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'

const dateText = ({ diagnosisDateTime }: DiagnosisRecord) => String(diagnosisDateTime ?? '')

export class DiagnosisService implements DiagnosisDomainService {
  constructor(
    private readonly services: {
      readonly offlineEncounterServiceStrategy: Pick<OfflineEncounterServiceStrategy, 'getEncountersByPatientUuid'>
    },
  ) {}

  /** The standing diagnoses of all stored encounters, the latest first. */
  async getDiagnoses(patientUuid: string): Promise<Envelope<DiagnosisRecord[]>> {
    const encounters = await this.services.offlineEncounterServiceStrategy.getEncountersByPatientUuid(patientUuid)
    const all = encounters.flatMap(({ encounter }) => encounter.zanvikDiagnoses ?? [])
    const standing = all.filter(({ revised }) => revised === false || revised === 0)
    return { data: standing.reverse().sort((a, b) => compareValues(dateText(b), dateText(a))) }
  }

  async populateDiagnosisInformation<T extends object>(
    _patientUuid: string,
    consultation: T,
  ): Promise<T & ConsultationDiagnoses> {
    return Object.assign(consultation, { savedDiagnosesFromCurrentEncounter: [], pastDiagnoses: [] })
  }

  getAllFor = emptyRecord
  deleteDiagnosis = emptyRecord
  getDiagnosisConceptSet = emptyRecord
  getPastAndCurrentDiagnoses = emptyRecord
}
