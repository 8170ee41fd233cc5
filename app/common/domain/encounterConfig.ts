import { recordNames } from '../util/constants/constants'

type UuidsByName = Readonly<Record<string, string>>

/** Finds the encounter types and visit types of the server by their names. */
export class EncounterConfig {
  readonly visitTypes?: UuidsByName
  readonly orderTypes?: UuidsByName

  constructor(readonly encounterTypes?: UuidsByName) {}

  getEncounterTypeUuid(name: string): string | undefined {
    return this.encounterTypes?.[name]
  }

  getConsultationEncounterTypeUuid = () => this.getEncounterTypeUuid('Consultation')
  getAdmissionEncounterTypeUuid = () => this.getEncounterTypeUuid('ADMISSION')
  getDischargeEncounterTypeUuid = () => this.getEncounterTypeUuid('DISCHARGE')
  getTransferEncounterTypeUuid = () => this.getEncounterTypeUuid('TRANSFER')
  getRadiologyEncounterTypeUuid = () => this.getEncounterTypeUuid('RADIOLOGY')
  getPatientDocumentEncounterTypeUuid = () => this.getEncounterTypeUuid('Patient Document')
  getValidationEncounterTypeUuid = () => this.getEncounterTypeUuid(recordNames.validationNotesEncounterType)

  getVisitTypes(): { readonly name: string; readonly uuid: string }[] {
    return Object.entries(this.visitTypes ?? {}).map(([name, uuid]) => ({ name, uuid }))
  }

  getVisitTypeByUuid(uuid: string) {
    return this.getVisitTypes().find(visitType => visitType.uuid === uuid)
  }
}
