import type { EncounterTransaction, ObservationRecord, VisitRecord } from '../../records/encounter'
import type {
  AddressMatch,
  AttributeTypeRow,
  ConceptParent,
  ConceptRecord,
  ConfigRow,
  ErrorLogRow,
  FormRecord,
  LoginLocation,
  Marker,
  ReferenceRow,
  StoredConcept,
} from '../../records/metadata'
import type { PatientProfile } from '../../records/patient'
import type { WithSets } from './setsAbove'

/** A database that has been opened, known by its name on every platform. */
export type Database = string

/** The one that all patient databases of a device share. */
export const METADATA = 'metaData'

export interface StoredEncounter {
  readonly encounter: EncounterTransaction
}

export interface StoredObservation {
  readonly observation: ObservationRecord
}

export interface StoredVisit {
  readonly visitJson: VisitRecord
}

export interface VisitStart {
  readonly uuid: string
  readonly startDatetime: string
}

export interface EncounterNeeds {
  /** They are nearly all of a long record's size. A tablet's shell gives them all the same. */
  readonly withoutObservations?: boolean
}

export interface VisitsQuery {
  readonly patientUuid: string
  readonly visitUuids: readonly string[]
}

export interface ObservationQuery extends VisitsQuery {
  readonly conceptNames: readonly string[]
}

export interface AddressQuery {
  readonly addressField: string
  readonly searchString: string
  readonly parentUuid?: string | null
  readonly limit?: number
}

/**
 * An object that the event log told of while the device had an unsent change of it: fetched once that change is sent.
 */
export interface PostponedObject {
  readonly url: string
  readonly category: string
  readonly uuid: string
}

export type WriteOperation =
  | 'createPatient'
  | 'insertEncounterData'
  | 'insertVisitData'
  | 'insertLabOrderResults'
  | 'insertConceptAndUpdateHierarchy'
  | 'insertForm'
  | 'insertAddressHierarchy'
  | 'insertMarker'
  | 'postponeObject'
  | 'forgetPostponedObject'

/** One of the store's writes, to be carried out together with others. */
export type GroupedWrite = {
  [K in WriteOperation]: { readonly operation: K; readonly args: Parameters<LocalStore[K]> }
}[WriteOperation]

/**
 * Everything that is kept on the device. `offlineDbService` answers it in the browser app and `androidDbService` on the
 * tablet.
 * Operations without a database use the current patient database; concepts, forms, configuration and reference data are
 * always in the shared "metaData" database. Records are plain copies on the way in and out.
 */
export interface LocalStore {
  initSchema(name: string): Promise<Database>
  init(database: Database): unknown
  getDbNames(): readonly string[] | null | undefined
  /** The patient database that this page reads and writes. */
  getCurrentDbName(): string | null | undefined
  /** The same database by its name, also where a shell knows it by another key; nothing before it is open. */
  getNameOfCurrent(): string | null | undefined

  /**
   * Replaces what was stored of the patient, but for relationships, which stay when the profile has no list of them.
   * Fails with the code 201 when another patient has the primary identifier.
   */
  createPatient(profile: PatientProfile, database?: Database): Promise<{ readonly data: PatientProfile | undefined }>
  getPatientByUuid(uuid: string, database?: Database): Promise<PatientProfile | undefined>
  getPatientByUuidForPost(uuid: string, database?: Database): Promise<PatientProfile | undefined>
  deletePatientData(uuid: string): Promise<object>
  getAttributeTypes(): Promise<readonly AttributeTypeRow[]>

  /** Stores the encounter, and afterwards its visit if the server answers: nobody waits for that. */
  createEncounter(
    encounter: EncounterTransaction,
    database?: Database,
  ): Promise<{ readonly data: EncounterTransaction }>
  insertEncounterData(encounter: EncounterTransaction, database?: Database): Promise<unknown>
  getEncountersByPatientUuid(
    patientUuid: string,
    needs?: EncounterNeeds,
    database?: Database,
  ): Promise<readonly StoredEncounter[]>
  getEncounterByEncounterUuid(uuid: string, database?: Database): Promise<StoredEncounter | undefined>
  getActiveEncounter(query: {
    readonly patientUuid: string
    readonly providerUuids: readonly string[]
  }): Promise<StoredEncounter | undefined>
  getPrescribedAndActiveDrugOrders(query: VisitsQuery): Promise<readonly StoredEncounter[]>

  insertVisitData(visit: VisitRecord, database?: Database): Promise<unknown>
  getVisitByUuid(uuid: string): Promise<StoredVisit | undefined>
  getVisitsByPatientUuid(patientUuid: string, count?: number | null): Promise<readonly VisitStart[]>
  /** Visit records in the browser app, their JSON texts on the tablet. */
  getVisitDetailsByPatientUuid(patientUuid: string): Promise<readonly (VisitRecord | string)[]>

  getObservationsFor(query: ObservationQuery): Promise<readonly StoredObservation[]>
  getObservationsForVisit(visitUuid: string): Promise<readonly StoredObservation[]>
  deleteObsByEncounterUuid(encounterUuid: string, database?: Database): Promise<unknown>

  insertLabOrderResults(patientUuid: string, results: unknown, database?: Database): Promise<unknown>
  /** Takes the record in the browser app and the bare identifier on the tablet. */
  getLabOrderResultsForPatient(
    query: { readonly patientUuid: string } | string,
  ): Promise<{ readonly results: unknown } | undefined>

  insertConceptAndUpdateHierarchy(
    data: { readonly results: readonly ConceptRecord[] },
    parents?: readonly ConceptParent[],
  ): Promise<unknown>
  getConcept(uuid: string): Promise<StoredConcept | undefined>
  getConceptByName(name: string): Promise<StoredConcept | undefined>
  /** Follows the first set that holds each concept. */
  getAllParentsInHierarchy(name: string): Promise<readonly string[]>
  getWithSets(names: readonly string[]): Promise<WithSets>
  insertForm(form: FormRecord): Promise<unknown>
  getFormByUuid(uuid: string): Promise<FormRecord | undefined>
  getAllForms(): Promise<readonly Omit<FormRecord, 'resources'>[]>

  getConfig(module: string): Promise<ConfigRow | undefined>
  insertConfig(module: string, value: ConfigRow['value'], etag: string | null): Promise<ConfigRow>
  getReferenceData<T = unknown>(key: string): Promise<ReferenceRow<T> | undefined>
  insertReferenceData(key: string, data: unknown, etag: string | null): Promise<unknown>
  /** Fails for a location that is not stored. */
  getLocationByUuid(uuid: string): Promise<LoginLocation>

  insertAddressHierarchy(entry: Readonly<Record<string, unknown>>, database?: Database): Promise<unknown>
  searchAddress(query: AddressQuery): Promise<{ readonly data: readonly AddressMatch[] }>

  getMarker(name: string): Promise<Marker | undefined>
  /** Writes the whole marker: what is to stay must be given again. */
  insertMarker(name: string, lastReadEventUuid: string | null, filters: readonly string[] | null): Promise<Marker>

  insertLog(
    uuid: string,
    failedRequestUrl: string,
    responseStatus: number | null,
    stackTrace: unknown,
    requestPayload?: unknown,
  ): Promise<unknown>
  getAllLogs(): Promise<readonly ErrorLogRow[]>
  /** Answers {} or nothing for an unknown identifier. */
  getErrorLogByUuid(uuid: string, database?: Database): Promise<Partial<ErrorLogRow> | undefined>
  deleteErrorFromErrorLog(uuid: string, database?: Database): Promise<unknown>

  /**
   * Carries out several writes in order. On a tablet those before one that fails stay written, so each must be harmless
   * to repeat, and what tells that others are done comes last.
   */
  writeGroup(writes: readonly GroupedWrite[], database?: Database): Promise<void>
  postponeObject(object: PostponedObject): Promise<unknown>
  getPostponedObjects(database?: Database): Promise<readonly PostponedObject[]>
  forgetPostponedObject(url: string): Promise<unknown>
}

/** Operations of the store as its core carries them out: at once. */
export type AtOnce = {
  readonly [K in keyof LocalStore]?: (...args: Parameters<LocalStore[K]>) => Awaited<ReturnType<LocalStore[K]>>
}
