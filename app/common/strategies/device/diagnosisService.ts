import type { Envelope } from '../../records/common'
import type { DiagnosisRecord, EncounterTransaction } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ConsultationDiagnoses, DiagnosisDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'
import type { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'

const timeOf = ({ diagnosisDateTime }: DiagnosisRecord) => Number(DateUtil.parse(diagnosisDateTime))

/** One that was saved on the device gets its date and its providers only from the server. */
const diagnosesOf = ({ zanvikDiagnoses, encounterDateTime, providers }: EncounterTransaction): DiagnosisRecord[] =>
  (zanvikDiagnoses ?? []).map(diagnosis => ({
    ...diagnosis,
    diagnosisDateTime: diagnosis.diagnosisDateTime || encounterDateTime,
    providers: (diagnosis.providers as readonly unknown[] | undefined)?.length ? diagnosis.providers : providers,
  }))

export class DiagnosisService implements DiagnosisDomainService {
  constructor(
    private readonly services: {
      readonly offlineEncounterServiceStrategy: Pick<OfflineEncounterServiceStrategy, 'getEncountersByPatientUuid'>
    },
  ) {}

  /** The standing diagnoses of all stored encounters, sent or not, the latest first. */
  async getDiagnoses(patientUuid: string): Promise<Envelope<DiagnosisRecord[]>> {
    const encounters = await this.services.offlineEncounterServiceStrategy.getEncountersByPatientUuid(patientUuid, {
      withoutObservations: true,
    })
    const all = encounters.flatMap(({ encounter }) => diagnosesOf(encounter))
    const standing = all.filter(({ revised, voided }) => !revised && !voided)
    return { data: standing.reverse().sort((a, b) => timeOf(b) - timeOf(a)) }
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
