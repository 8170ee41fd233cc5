interface StayDetails {
  readonly uuid?: string
  readonly date?: string | number
  readonly notes?: string
  readonly provider?: string
}

export interface VisitSummaryRecord {
  readonly uuid?: string
  readonly visitType?: string
  readonly startDateTime?: string | number
  /** Empty while the visit is open. */
  readonly stopDateTime?: string | number | null
  readonly admissionDetails?: StayDetails | null
  readonly dischargeDetails?: StayDetails | null
  readonly [field: string]: unknown
}

/** One visit, and whether the patient was admitted or discharged in it. */
export class VisitSummary {
  declare readonly uuid?: string
  declare readonly visitType?: string
  declare readonly startDateTime?: string | number
  declare readonly admissionDetails?: StayDetails | null
  declare readonly dischargeDetails?: StayDetails | null
  declare readonly stopDateTime?: string | number | null
  readonly [field: string]: unknown

  constructor(summary: VisitSummaryRecord) {
    Object.assign(this, summary)
  }

  isAdmitted(): boolean {
    return Boolean(this.admissionDetails?.uuid)
  }

  isDischarged(): boolean {
    return Boolean(this.dischargeDetails?.uuid)
  }

  /** Whether the patient is still in. */
  hasBeenAdmitted(): boolean {
    return this.isAdmitted() && !this.isDischarged()
  }

  getAdmissionEncounterUuid(): string | undefined {
    return this.admissionDetails?.uuid || undefined
  }

  getDischargeEncounterUuid(): string | undefined {
    return this.dischargeDetails?.uuid || undefined
  }
}
