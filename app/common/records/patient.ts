import type { NamedRecord } from './common'

export interface PatientIdentifier {
  readonly uuid?: string
  readonly identifier?: string | null
  readonly identifierType?: NamedRecord | string
  /**
   * On stored patients, the same on each entry: the text of the primary identifier, and of the others by the name of
   * their type.
   */
  readonly primaryIdentifier?: string | null
  readonly extraIdentifiers?: Readonly<Record<string, string | null | undefined>> | null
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

export interface PersonName {
  readonly uuid?: string
  readonly givenName?: string | null
  readonly middleName?: string | null
  readonly familyName?: string | null
  readonly display?: string
  readonly [field: string]: unknown
}

export interface PersonAddress {
  readonly uuid?: string
  readonly cityVillage?: string | null
  readonly [field: string]: unknown
}

export interface PersonRecord {
  readonly uuid?: string
  readonly gender?: string
  readonly birthdate?: string | null
  readonly names?: readonly PersonName[]
  readonly addresses?: readonly PersonAddress[]
  /** Set for the screens only; the server and the store keep the lists. */
  readonly preferredName?: PersonName | null
  readonly preferredAddress?: PersonAddress | null
  readonly attributes?: readonly PersonAttribute[]
  readonly [field: string]: unknown
}

/** A patient as the server and the store hand it out. */
export interface PatientRecord {
  readonly uuid: string
  readonly person: PersonRecord
  readonly identifiers?: readonly PatientIdentifier[]
  readonly voided?: boolean
  /** A photo that was taken on this device, until the server's record has come back. */
  readonly image?: string
  readonly [field: string]: unknown
}

/**
 * What is stored and sent for a patient: the patient, and beside it what the server takes with it, such as the photo.
 */
export interface PatientProfile {
  readonly patient: PatientRecord
  readonly image?: string
  readonly relationships?: readonly unknown[]
  /** What was changed on the device since the server had the patient. Counts for nothing until her first post. */
  readonly edited?: readonly string[]
  readonly [field: string]: unknown
}
