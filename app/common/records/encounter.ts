import type { NamedRecord } from './common'

export interface ObservationRecord {
  readonly uuid?: string
  readonly concept: NamedRecord
  readonly value?: unknown
  readonly voided?: boolean
  readonly groupMembers?: readonly ObservationRecord[]
  readonly [field: string]: unknown
}

/** What has become of a voided observation. */
export interface ObservationFate {
  /** The observation that stands for it now. */
  readonly successor?: string
  /** What it recorded, when it was somebody else who voided it. */
  readonly content?: string
}

export type ObservationFates = Readonly<Record<string, ObservationFate>>

interface OrderRecord {
  /** Given by the server: an order without one has not been sent. */
  readonly uuid?: string | null
  readonly action?: 'NEW' | 'REVISE' | 'DISCONTINUE' | null
  /** The order at the server that this one replaces or stops. */
  readonly previousOrderUuid?: string | null
  readonly dateStopped?: string | number | Date | null
  readonly voided?: boolean
  readonly [field: string]: unknown
}

/** An ordered test, panel or examination. */
export interface TestOrderRecord extends OrderRecord {
  readonly concept: NamedRecord
  readonly commentToFulfiller?: string | null
  readonly orderTypeUuid?: string
  readonly urgency?: string | null
}

/** What tells a drug order from the others of its encounter. */
export interface DrugOrderName {
  readonly drug?: NamedRecord | null
  readonly drugNonCoded?: string | null
  /** All that an order set may say of a drug. */
  readonly concept?: unknown
  readonly scheduledDate?: unknown
  /** On a device: names an order that was made there, through all its corrections. The server is not told. */
  readonly localUuid?: string
}

export interface DrugOrderRecord extends OrderRecord, DrugOrderName {
  /**
   * In a save on a device: the order, unsent when the screen read it, that this one replaces or stops. Never stored.
   */
  readonly replaces?: DrugOrderName
  /** On a device: the name of the order that it goes on with, as a refill does, whatever becomes of that. */
  readonly follows?: string | null
  /** In a save, on a stop: the names of the drug orders that its screen has shown. Neither stored nor posted. */
  readonly shown?: readonly (string | undefined)[]
  /** Read on a device: the server refuses it because of what others have done with the drug. Never stored. */
  readonly isRefused?: boolean
  readonly dosingInstructions?: { readonly dose?: number | string | null; readonly [field: string]: unknown } | null
}

export interface DiagnosisRecord {
  readonly codedAnswer?: Partial<NamedRecord> | null
  readonly freeTextAnswer?: string | null
  readonly order?: string
  readonly certainty?: string
  /** The server's observation that holds this diagnosis. */
  readonly existingObs?: string | null
  /** Given by the server; an edited diagnosis is saved without one. */
  readonly diagnosisDateTime?: string | number | Date | null
  readonly comments?: string | null
  readonly voided?: boolean
  readonly encounterUuid?: string
  readonly diagnosisStatusConcept?: { readonly name?: string } | null
  /** The diagnosis as it was first made and as it stands now, on one that was changed in between. */
  readonly firstDiagnosis?: DiagnosisRecord | null
  readonly latestDiagnosis?: DiagnosisRecord | null
  readonly [field: string]: unknown
}

/** Where the patient goes next. */
export interface DispositionRecord {
  readonly code?: string
  /** The note that goes with it. */
  readonly additionalObs?: readonly ObservationRecord[]
  readonly voided?: boolean
  /** On a device: the server has it, and no save has changed it since. */
  readonly isSent?: boolean
  readonly [field: string]: unknown
}

/** An encounter as it is saved, stored and sent. */
export interface EncounterTransaction {
  readonly encounterUuid: string
  readonly patientUuid: string
  readonly visitUuid?: string | null
  readonly encounterDateTime?: string | number | Date | null
  readonly encounterType?: string | null
  readonly encounterTypeUuid?: string | null
  readonly visitType?: string | null
  readonly providers?: readonly NamedRecord[]
  readonly observations?: readonly ObservationRecord[]
  /** By the identifier that an open screen may still name. Only a device keeps them, and never posts them. */
  readonly observationFates?: ObservationFates
  /**
   * The observations that were made on this device since the server last answered. Only a device keeps their
   * identifiers, and never posts this list.
   */
  readonly newObservations?: readonly string[]
  readonly zanvikDiagnoses?: readonly DiagnosisRecord[]
  readonly orders?: readonly TestOrderRecord[]
  readonly drugOrders?: readonly DrugOrderRecord[]
  readonly disposition?: DispositionRecord | null
  readonly context?: { readonly patientProgramUuid?: string | null } | null
  readonly extensions?: { readonly mdrtbSpecimen?: readonly unknown[] | null; readonly [name: string]: unknown } | null
  /** Only on a screen: the encounters that it shows as this one, which is the first of them. Never stored. */
  readonly parallel?: readonly EncounterTransaction[]
  readonly [field: string]: unknown
}

/** The parts of an encounter that the server may have under identifiers of its own, or that somebody has replaced. */
export type PostedParts = Pick<
  EncounterTransaction,
  'orders' | 'drugOrders' | 'zanvikDiagnoses' | 'observations' | 'disposition' | 'newObservations'
>

/** An encounter that a screen hands in to be saved: what it leaves empty is filled in. */
export interface EncounterDraft {
  encounterUuid?: string | null
  readonly patientUuid: string
  visitUuid?: string | null
  encounterDateTime?: EncounterTransaction['encounterDateTime']
  encounterType?: string | null
  encounterTypeUuid?: string | null
  visitType?: string | null
  providers?: readonly NamedRecord[] | null
  observations?: readonly ObservationRecord[] | null
  newObservations?: EncounterTransaction['newObservations']
  readonly zanvikDiagnoses?: readonly DiagnosisRecord[]
  readonly orders?: readonly TestOrderRecord[]
  readonly drugOrders?: readonly DrugOrderRecord[]
  readonly extensions?: EncounterTransaction['extensions']
  readonly [field: string]: unknown
}

export interface VisitRecord {
  readonly uuid: string
  readonly patient?: NamedRecord
  readonly startDatetime?: string
  readonly stopDatetime?: string | null
  readonly [field: string]: unknown
}
