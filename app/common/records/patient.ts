import type { NamedRecord } from './common'

export interface PatientIdentifier {
  readonly uuid?: string
  readonly identifier?: string | null
  readonly identifierType?: NamedRecord | string
  readonly identifierPrefix?: string
  readonly identifierSourceUuid?: string
  readonly selectedIdentifierSource?: { readonly uuid?: string; readonly prefix?: string }
  readonly preferred?: boolean
  readonly voided?: boolean
  readonly [field: string]: unknown
}

export interface PersonAttribute {
  readonly uuid?: string
  readonly attributeType: NamedRecord
  readonly value?: unknown
  readonly hydratedObject?: unknown
  readonly voided?: boolean
  readonly [field: string]: unknown
}

export interface PersonRecord {
  readonly uuid?: string
  readonly gender?: string
  readonly birthdate?: string | null
  readonly names?: readonly Readonly<Record<string, unknown>>[]
  readonly addresses?: readonly Readonly<Record<string, unknown>>[]
  readonly attributes?: readonly PersonAttribute[]
  readonly [field: string]: unknown
}

/** A patient as the server and the store hand it out. */
export interface PatientRecord {
  readonly uuid: string
  readonly person: PersonRecord
  readonly identifiers?: readonly PatientIdentifier[]
  readonly voided?: boolean
  readonly [field: string]: unknown
}

/** What is stored and sent for a patient: the patient, and beside it what the server takes with it, such as the photo. */
export interface PatientProfile {
  readonly patient: PatientRecord
  readonly image?: string
  readonly relationships?: readonly unknown[]
  readonly [field: string]: unknown
}
