import type { NamedRecord } from './common'

export interface ConceptRecord {
  readonly uuid: string
  readonly name: { readonly name: string; readonly [field: string]: unknown }
  readonly setMembers?: readonly ConceptRecord[]
  readonly [field: string]: unknown
}

export interface ConceptParent {
  readonly conceptName: string
  readonly uuid: string
}

/** A concept as stored: `data` is what was downloaded, `parents` the sets that hold it. */
export interface StoredConcept {
  readonly uuid: string
  readonly name: string
  readonly data: { readonly results: readonly ConceptRecord[] }
  readonly parents: { readonly parentConcepts: readonly ConceptParent[] }
}

export interface FormRecord {
  readonly uuid: string
  readonly name: string
  readonly version: string
  readonly resources?: readonly unknown[]
}

/** The configuration files of one screen module, by file name. */
export interface ConfigRow {
  readonly key: string
  readonly value: Readonly<Record<string, unknown>>
  readonly etag: string | null
}

/** A server answer kept under a fixed key. */
export interface ReferenceRow<T = unknown> {
  readonly key: string
  readonly data: T
  readonly etag: string | null
}

export interface LoginLocation extends NamedRecord {
  readonly isSynced?: boolean
}

/** How far one category of the event log has been read. */
export interface Marker {
  readonly markerName: string
  readonly lastReadEventUuid: string | null
  readonly filters: readonly string[] | null
  readonly lastReadTime?: string | Date
}

export interface ErrorLogRow {
  readonly uuid: string
  readonly failedRequestUrl: string
  readonly logDateTime: string | Date
  readonly responseStatus: number | null
  readonly stackTrace: unknown
  readonly requestPayload: unknown
  readonly provider: unknown
}

export interface AttributeTypeRow {
  readonly attributeTypeId: number
  readonly uuid: string
  readonly attributeName: string
  readonly format: string
}

export interface AddressMatch {
  readonly name: string
  readonly uuid: string
  readonly userGeneratedId: string | null
  readonly parent?: AddressMatch | null
}
