import type { DiagnosisRecord } from '../records/encounter'
import { recordNames } from '../util/constants/constants'
import { Diagnosis } from './diagnosis'

const RULED_OUT = 'RULED OUT'

/** What tells the page's configuration, once it is there. */
export interface PageConfiguration {
  readonly appService: { getAppDescriptor(): { getConfigValue<T>(name: string): T | null } | null | undefined }
}

export const diagnosisMapperOf = ({ appService }: PageConfiguration) =>
  new DiagnosisMapper(appService.getAppDescriptor()?.getConfigValue<string>('diagnosisStatus') || RULED_OUT)

type Filled = { codedAnswer?: DiagnosisRecord['codedAnswer'] }

export class DiagnosisMapper {
  /** `diagnosisStatus` is the text that the implementation shows for a diagnosis that was ruled out. */
  constructor(private readonly diagnosisStatus: string) {}

  mapDiagnosis(record: DiagnosisRecord): Diagnosis {
    // Other readers of the record rely on its coded answer too.
    if (!record.codedAnswer) (record as Filled).codedAnswer = { name: undefined, uuid: undefined }
    const diagnosis = Object.assign(new Diagnosis(), record) as Diagnosis
    if (record.firstDiagnosis) diagnosis.firstDiagnosis = this.mapDiagnosis(record.firstDiagnosis)
    if (record.latestDiagnosis) diagnosis.latestDiagnosis = this.mapDiagnosis(record.latestDiagnosis)
    if (record.diagnosisStatusConcept?.name === recordNames.ruledOutdiagnosisStatus)
      diagnosis.diagnosisStatus = this.diagnosisStatus
    return diagnosis
  }

  mapDiagnoses(records: readonly DiagnosisRecord[]): Diagnosis[] {
    return records.map(record => this.mapDiagnosis(record))
  }

  /** The diagnoses of other encounters. A change of one is saved as a new observation that names the earlier one. */
  mapPastDiagnosis(diagnoses: readonly Diagnosis[], currentEncounterUuid: string | null | undefined): Diagnosis[] {
    const past = diagnoses.filter(diagnosis => diagnosis.encounterUuid !== currentEncounterUuid)
    for (const diagnosis of past) {
      // The list may have been through here before: then the link has been moved already.
      diagnosis.previousObs = diagnosis.existingObs ?? diagnosis.previousObs
      diagnosis.existingObs = null
      diagnosis.inCurrentEncounter = undefined
    }
    return past
  }

  mapSavedDiagnosesFromCurrentEncounter(
    diagnoses: readonly Diagnosis[],
    currentEncounterUuid: string | null | undefined,
  ): Diagnosis[] {
    const current = diagnoses.filter(diagnosis => diagnosis.encounterUuid === currentEncounterUuid)
    for (const diagnosis of current) diagnosis.inCurrentEncounter = true
    return current
  }
}
