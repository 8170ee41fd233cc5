import type { StoreFailure } from '../core/storeFailure'

/** JSON text of an answer or of a `FailureAnswer`; nothing when there is none. */
export type Answer = string | null | undefined

/** What any call that has an `Answer` gives when it fails. Nothing of it was stored then. */
export interface FailureAnswer {
  readonly storeFailure: Pick<StoreFailure, 'code' | 'message'>
}

/** The key of a database; null for the one that was last given to `init`. */
type Key = string | null

/**
 * What the tablet's shell gives to the page. Calls are synchronous, with exactly these arguments. Records go in as JSON
 * texts: the names tell which; all others are plain texts and numbers. Failures come back as data, because a web view
 * passes on nothing of an error but that there was one.
 */
export interface AndroidOfflineService {
  /** Answers the database's key, equal for equal names, and throws when it cannot be opened. */
  initSchema(name: string): string
  /** Configuration, concepts, forms and reference data lie in "metaData", whichever key is given here. */
  init(key: string): unknown
  createPatient(requestJson: string): Answer
  getPatientByUuid(uuid: string, key: Key): Answer
  deletePatientData(uuid: string): Answer
  getAttributeTypes(): Answer
  search(parametersJson: string): Answer
  /** Stores the encounter's observations too, in the same transaction. */
  insertEncounterData(encounterJson: string, key: Key): Answer
  findEncounterByEncounterUuid(uuid: string, key: Key): Answer
  /** The newest one within so many minutes before or after now. */
  findActiveEncounter(queryJson: string, sessionMinutes: number): Answer
  getEncountersByPatientUuid(patientUuid: string): Answer
  getEncountersByVisits(queryJson: string): Answer
  deleteByEncounterUuid(key: Key, encounterUuid: string): Answer
  insertVisitData(visitJson: string, key: Key): Answer
  getVisitByUuid(uuid: string): Answer
  getVisitsByPatientUuid(patientUuid: string, count: number | null): Answer
  getVisitDetailsByPatientUuid(patientUuid: string): Answer
  /** In both, observations whose visit is not stored count to the patient's latest, unless they are older than it. */
  getObservationsFor(queryJson: string): Answer
  getObservationsForVisit(visitUuid: string): Answer
  insertLabOrderResults(patientUuid: string, resultsJson: string): Answer
  getLabOrderResultsByPatientUuid(patientUuid: string): Answer
  getReferenceData(key: string): Answer
  insertReferenceData(key: string, data: string, etag: string | null): Answer
  getMarker(name: string): Answer
  insertMarker(name: string, eventUuid: string | null, filtersJson: string): Answer
  insertAddressHierarchy(entryJson: string): Answer
  searchAddress(queryJson: string): Answer
  insertLog(
    uuid: string,
    url: string,
    status: number | null,
    stackTraceJson: string,
    payloadJson: string,
    providerJson: string,
  ): Answer
  getAllLogs(): Answer
  getErrorLogByUuid(uuid: string, key: Key): Answer
  deleteByUuid(uuid: string): Answer

  // What synchronisation needs beyond single writes.
  writeGroup(writesJson: string, key: Key): Answer
  /** Answers true or false. */
  replaceEncounter(readJson: string, nextJson: string, key: Key): Answer
  getPostponedObjects(key: Key): Answer
}

export interface AndroidConfigDbService {
  getConfig(module: string): Answer
  insertConfig(module: string, valueJson: string, etag: string | null): Answer
}

export interface AndroidConceptDbService {
  insertConceptAndUpdateHierarchy(dataJson: string, parentsJson: string | null): Answer
  getConcept(uuid: string): Answer
  getConceptByName(name: string): Answer
  getAllParentsInHierarchy(name: string): Answer
}

export interface AndroidLocationDbService {
  getLocationByUuid(uuid: string): Answer
}

export interface AndroidFormDbService {
  insertForm(formJson: string): Answer
  getFormByUuid(uuid: string): Answer
  getAllForms(): Answer
}

export interface AppUpdateService {
  getVersion(): number
  updateApp(url: string): unknown
}

export interface NativeObjects {
  readonly AndroidOfflineService: AndroidOfflineService
  readonly AndroidConfigDbService: AndroidConfigDbService
  readonly AndroidConceptDbService: AndroidConceptDbService
  readonly AndroidLocationDbService: AndroidLocationDbService
  readonly AndroidFormDbService: AndroidFormDbService
  readonly AppUpdateService: AppUpdateService
}
