/*
 * Gathers a patient's diagnoses from the encounters on the device, and prepares those of the
 * consultation at hand. Both paths leave out revised and voided ones. The first goes over all
 * encounters and sorts by date; the second sends one encounter's diagnoses through the mapper and
 * writes the result onto the consultation. The other operations give a fixed empty answer.
 */
import { diagnosisMapperOf, type PageConfiguration } from '../../domain/diagnosisMapper'
import type { Envelope } from '../../records/common'
import type { DiagnosisRecord, EncounterTransaction } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ConsultationDiagnoses, DiagnosedConsultation, DiagnosisDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'
import type { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'

const isStanding = ({ revised, voided }: DiagnosisRecord) => !revised && !voided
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
    private readonly services: PageConfiguration & {
      readonly offlineEncounterServiceStrategy: Pick<OfflineEncounterServiceStrategy, 'getEncountersByPatientUuid'>
    },
  ) {}

  /** The standing diagnoses of all stored encounters, sent or not, the latest first. */
  async getDiagnoses(patientUuid: string): Promise<Envelope<DiagnosisRecord[]>> {
    // Only diagnoses, dates and providers are read here, so the observations needn't be loaded.
    const encounters = await this.services.offlineEncounterServiceStrategy.getEncountersByPatientUuid(patientUuid, {
      withoutObservations: true,
    })
    const all = encounters.flatMap(({ encounter }) => diagnosesOf(encounter))
    const standing = all.filter(isStanding)
    // The sort is stable, so the reversal decides between equal times. If A and B of one encounter
    // have no date of their own, both take the encounter's, and B, recorded after A, comes first.
    return { data: standing.reverse().sort((a, b) => timeOf(b) - timeOf(a)) }
  }

  /** Those of the consultation itself can be corrected with its next save. Only the server changes earlier ones. */
  async populateDiagnosisInformation<T extends DiagnosedConsultation>(
    _patientUuid: string,
    consultation: T,
  ): Promise<T & ConsultationDiagnoses> {
    const mapper = diagnosisMapperOf(this.services)
    const encounter = (consultation.encounter ?? {}) as Partial<EncounterTransaction>
    const standing = encounter.zanvikDiagnoses?.filter(isStanding) ?? []
    // The uuid is put on copies, so the consultation's own diagnoses aren't touched.
    const saved = mapper.mapDiagnoses(standing.map(each => ({ ...each, encounterUuid: encounter.encounterUuid })))
    // Changes the caller's object and returns that same one. Without an encounter or diagnoses it
    // still gets both fields, replacing earlier values.
    return Object.assign(consultation, {
      savedDiagnosesFromCurrentEncounter: mapper.mapSavedDiagnosesFromCurrentEncounter(saved, encounter.encounterUuid),
      pastDiagnoses: [],
    })
  }

  getAllFor = emptyRecord
  deleteDiagnosis = emptyRecord
  getDiagnosisConceptSet = emptyRecord
  getPastAndCurrentDiagnoses = emptyRecord
}
