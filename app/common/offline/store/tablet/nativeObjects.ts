/** JSON text, or nothing: no text, the empty one or "null". An empty list may be nothing, too. */
export type Answer = string | null | undefined

/** The key of a database; null for the one that was last given to `init`. */
type Key = string | null

/**
 * What the tablet's shell gives to the page. Calls are synchronous, with exactly these arguments. Records go in as JSON
 * texts: the names tell which; all others are plain texts and numbers. Each call stores everything or nothing. One that
 * fails throws, and a web view passes on nothing of that but that there was a failure.
 */
export interface AndroidOfflineService {
  /** Answers the database's key, equal for equal names. */
  initSchema(name: string): string
  /** Configuration, concepts, forms and reference data lie in "metaData", whichever key is given here. */
  init(key: string): unknown
  /** Stores what is below `patient`, and no voided patient. */
  createPatient(requestJson: string): Answer
  getPatientByUuid(uuid: string, key: Key): Answer
  deletePatientData(uuid: string): unknown
  getAttributeTypes(): Answer
  search(parametersJson: string): Answer
  /** Stores the encounter alone. Its observations are found only after `insertObservationData`. */
  insertEncounterData(encounterJson: string, key: Key): Answer
  /** Each observation names its encounter. Those that are not given stay, and voided ones are deleted. */
  insertObservationData(patientUuid: string, visitUuid: string | null, observationsJson: string, key: Key): unknown
  findEncounterByEncounterUuid(uuid: string, key: Key): Answer
  findActiveEncounter(queryJson: string, sessionMinutes: number): Answer
  getEncountersByPatientUuid(patientUuid: string): Answer
  getEncountersByVisits(queryJson: string): Answer
  /** Deletes the encounter's observations. */
  deleteByEncounterUuid(key: Key, encounterUuid: string): unknown
  insertVisitData(visitJson: string, key: Key): Answer
  getVisitByUuid(uuid: string): Answer
  getVisitsByPatientUuid(patientUuid: string, count: number): Answer
  getVisitDetailsByPatientUuid(patientUuid: string): Answer
  getObservationsFor(queryJson: string): Answer
  getObservationsForVisit(visitUuid: string): Answer
  insertLabOrderResults(patientUuid: string, resultsJson: string): Answer
  getLabOrderResultsByPatientUuid(patientUuid: string): Answer
  getReferenceData(key: string): Answer
  /** "PersonAttributeType" also fills the attribute types of the patient database that `init` was given. */
  insertReferenceData(key: string, data: string, etag: string | null): unknown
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
  ): unknown
  getAllLogs(): Answer
  getErrorLogByUuid(uuid: string, key: Key): Answer
  deleteByUuid(uuid: string): unknown
}

export interface AndroidConfigDbService {
  getConfig(module: string): Answer
  insertConfig(module: string, valueJson: string, etag: string | null): Answer
}

export interface AndroidConceptDbService {
  insertConceptAndUpdateHierarchy(dataJson: string, parentsJson: string | null): unknown
  getConcept(uuid: string): Answer
  getConceptByName(name: string): Answer
  getAllParentsInHierarchy(name: string): Answer
}

export interface AndroidLocationDbService {
  getLocationByUuid(uuid: string): Answer
}

export interface AndroidFormDbService {
  insertForm(formJson: string): unknown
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
