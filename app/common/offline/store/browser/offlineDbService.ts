/*
 * Gives the page the `LocalStore` interface by passing nearly all of its operations to the store's
 * worker. `remote` makes a function for an operation, which sends the arguments together with the
 * patient database that is current at that moment. `initSchema` has the worker open a database,
 * and `init` then makes it the current one, for this class and for the patient search alike. A few
 * operations do more on the page: they parse the answer, fill in an empty one, or combine it with
 * entries from `offlineService`, which the worker isn't given.
 */
import type { EncounterTransaction } from '../../../records/encounter'
import type { ReferenceRow } from '../../../records/metadata'
import { shareCall } from '../../../util/calls/shareCall'
import type { StoreOperations } from '../core/operations'
import { createEncounter, type VisitSource } from '../createEncounter'
import { type Database, type LocalStore, METADATA } from '../localStore'
import { type DeviceEntries, storedLocation, withSyncStatus } from '../loginLocations'
import type { OfflineSearchDbService } from './offlineSearchDbService'
import type { StoreWorker } from './storeWorker'

interface Services extends VisitSource {
  readonly offlineSearchDbService: Pick<OfflineSearchDbService, 'init'>
  readonly offlineService: DeviceEntries
  readonly storeWorker: Pick<StoreWorker, 'call'>
}

/**
 * Takes the arguments of the store operation and wraps its result in a promise, since the answer
 * comes back as a message from the worker.
 */
type Remote<K extends keyof StoreOperations> = (
  ...args: Parameters<StoreOperations[K]>
) => Promise<ReturnType<StoreOperations[K]>>

/** The store of the browser app: every operation runs in the store's worker. */
export class OfflineDbService implements LocalStore {
  /**
   * Goes along with every call to the worker. Only `init` sets it, so it is undefined until a
   * patient database has been chosen.
   */
  private current: Database | undefined
  /**
   * Names that the worker has answered for. A name is added after the answer, so a failed opening
   * leaves it out and the next `initSchema` tries again.
   */
  private readonly opened = new Set<Database>()

  constructor(private readonly services: Services) {}

  /**
   * The returned function reads `this.current` when it is called, not when the field is made. So
   * the fields below can be set up before any database is open, and a later `init` counts for the
   * calls after it. The arguments travel as JSON text, in which an undefined item of the list
   * becomes null: `['p', {}, undefined]` is sent as `["p",{},null]`.
   */
  private remote<K extends keyof StoreOperations>(operation: K): Remote<K> {
    return (...args) => this.services.storeWorker.call(operation, args, this.current)
  }

  /** Every change of screen opens the databases again. Those that this page has had open, the worker opens by itself. */
  initSchema = async (name: string): Promise<Database> => {
    if (!this.opened.has(name)) this.opened.add(await this.remote('initSchema')(name))
    return name
  }

  /** A database is built once for as long as the page lives. */
  reinitSchema = this.initSchema

  /**
   * The metadata database never becomes the current one. If it did, calls for patient records and
   * the patient search would be sent with the wrong database.
   */
  init(database: Database): void {
    if (database === METADATA) return
    this.current = database
    this.services.offlineSearchDbService.init(database)
  }

  getDbNames = () => this.services.offlineService.getItem<string[]>('dbNames')
  /** A login in another window changes the stored name, but not where this page writes. */
  getCurrentDbName = () => this.current ?? this.services.offlineService.getItem<string>('currentDbName')
  /**
   * Unlike `getCurrentDbName`, this doesn't fall back on the stored name: it is undefined until
   * `init` has been given a patient database.
   */
  getNameOfCurrent = () => this.current

  createPatient = this.remote('createPatient')
  getPatientByUuid = this.remote('getPatientByUuid')
  getPatientByUuidForPost = this.remote('getPatientByUuidForPost')
  deletePatientData = this.remote('deletePatientData')
  getAttributeTypes = this.remote('getAttributeTypes')

  /**
   * Not a single worker operation: the imported function runs on the page and gets this store and
   * the services to work with.
   */
  createEncounter = (encounter: EncounterTransaction, database?: Database) =>
    createEncounter(this, this.services, encounter, database)
  insertEncounterData = this.remote('insertEncounterData')
  /** Several sections of a screen ask at the same moment. */
  getEncountersByPatientUuid: LocalStore['getEncountersByPatientUuid'] = shareCall(
    (patientUuid, needs = {}, database?) => this.remote('getEncountersByPatientUuid')(patientUuid, needs, database),
  )
  getEncounterByEncounterUuid = this.remote('getEncounterByEncounterUuid')
  getActiveEncounter = this.remote('getActiveEncounter')
  getPrescribedAndActiveDrugOrders = this.remote('getPrescribedAndActiveDrugOrders')

  insertVisitData = this.remote('insertVisitData')
  getVisitByUuid = this.remote('getVisitByUuid')
  getVisitsByPatientUuid = this.remote('getVisitsByPatientUuid')
  getVisitDetailsByPatientUuid = this.remote('getVisitDetailsByPatientUuid')

  /**
   * The worker answers this and `getObservationsForVisit` with JSON text, so both must parse it
   * before the caller gets records.
   */
  getObservationsFor: LocalStore['getObservationsFor'] = async query =>
    JSON.parse(await this.remote('getObservationsFor')(query))
  getObservationsForVisit: LocalStore['getObservationsForVisit'] = async visitUuid =>
    JSON.parse(await this.remote('getObservationsForVisit')(visitUuid))
  deleteObsByEncounterUuid = this.remote('deleteObsByEncounterUuid')
  insertLabOrderResults = this.remote('insertLabOrderResults')
  /**
   * A patient without stored results gets an empty list and an empty table, so that callers can
   * read `results.tabularResult` without asking first whether there is any.
   */
  getLabOrderResultsForPatient: LocalStore['getLabOrderResultsForPatient'] = async query =>
    (await this.remote('getLabOrderResultsForPatient')(query)) ?? {
      results: { results: [], tabularResult: { dates: [], orders: [], values: [] } },
    }

  insertConceptAndUpdateHierarchy = this.remote('insertConceptAndUpdateHierarchy')
  updateChildren = this.remote('updateChildren')
  updateParentJson = this.remote('updateParentJson')
  getConcept = this.remote('getConcept')
  /** Several sections look for other spellings of a name in the same set, the largest record of all. */
  getConceptByName = shareCall(this.remote('getConceptByName'))
  getAllParentsInHierarchy = this.remote('getAllParentsInHierarchy')
  getWithSets = this.remote('getWithSets')
  insertForm = this.remote('insertForm')
  getFormByUuid = this.remote('getFormByUuid')
  getAllForms = this.remote('getAllForms')

  getConfig = this.remote('getConfig')
  insertConfig = this.remote('insertConfig')
  /**
   * `T` is the caller's own claim about the data and isn't checked here. A missing row also goes
   * through `withSyncStatus`, as undefined.
   */
  getReferenceData = async <T = unknown>(key: string): Promise<ReferenceRow<T> | undefined> => {
    const row = await this.remote('getReferenceData')(key)
    return withSyncStatus(row as ReferenceRow<T> | undefined, this.services.offlineService)
  }
  insertReferenceData = this.remote('insertReferenceData')
  /**
   * `storedLocation` gets the uuid along with the worker's answer. If the worker's lookup fails,
   * the failure reaches the caller and `storedLocation` isn't run.
   */
  getLocationByUuid = async (uuid: string) => storedLocation(uuid, await this.remote('getLocationByUuid')(uuid))

  insertAddressHierarchy = this.remote('insertAddressHierarchy')
  searchAddress = this.remote('searchAddress')
  getMarker = this.remote('getMarker')
  insertMarker = this.remote('insertMarker')

  insertLog = this.remote('insertLog')
  getAllLogs = this.remote('getAllLogs')
  getErrorLogByUuid = this.remote('getErrorLogByUuid')
  deleteErrorFromErrorLog = this.remote('deleteErrorFromErrorLog')

  writeGroup = this.remote('writeGroup')
  postponeObject = this.remote('postponeObject')
  getPostponedObjects = this.remote('getPostponedObjects')
  forgetPostponedObject = this.remote('forgetPostponedObject')
}
