/** What the addresses of the clinical page can hold. */
export interface ClinicalParameters {
  readonly configName: string
  readonly patientUuid: string
  /** Absent for the active encounter. */
  readonly encounterUuid?: string
  readonly programUuid?: string
  readonly enrollment?: string
  readonly dateEnrolled?: string
  readonly dateCompleted?: string
  readonly currentTab?: string
  readonly visitUuid?: string
  readonly tab?: string
  readonly print?: string
  readonly observationUuid?: string
  readonly conceptSetGroupName?: string
  readonly tabConfigName?: string
}
