import type { NamedRecord } from './common'

export interface ObservationRecord {
  readonly uuid?: string
  readonly concept: NamedRecord
  readonly value?: unknown
  readonly voided?: boolean
  readonly groupMembers?: readonly ObservationRecord[]
  readonly [field: string]: unknown
}

/** An encounter as it is saved, stored and sent. */
export interface EncounterTransaction {
  readonly encounterUuid: string
  readonly patientUuid: string
  readonly visitUuid?: string | null
  readonly encounterDateTime?: string | number | Date | null
  readonly encounterType?: string
  readonly providers?: readonly NamedRecord[]
  readonly observations?: readonly ObservationRecord[]
  readonly [field: string]: unknown
}

export interface VisitRecord {
  readonly uuid: string
  readonly patient?: NamedRecord
  readonly startDatetime?: string
  readonly stopDatetime?: string | null
  readonly [field: string]: unknown
}
