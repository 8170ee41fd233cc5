/*
 * Carries out the operations of `LocalStore` through the native objects of the Android shell,
 * sending plain values or JSON text and parsing what comes back. Reads and deletions call the
 * shell directly. Most writes of records go through one `ShellWrites` for each database, while
 * configuration, reference data and logs are single calls through `put`. `initSchema` gives the
 * key of a database and `init` makes it current; calls that name no database fall back on that
 * one.
 */
import type { IdentifierType } from '../../../domain/registration/identifier'
import type { LoginLocation, ReferenceRow, StoredConcept } from '../../../records/metadata'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import { whileLocked } from '../../../util/calls/locks'
import { SAVES } from '../../saves'
import { StoreFailure } from '../core/storeFailure'
import { createEncounter, type VisitSource } from '../createEncounter'
import { providerOf } from '../errorProvider'
import { grouped } from '../groupedWrite'
import { type Database, type LocalStore, METADATA, type WriteOperation } from '../localStore'
import { type DeviceEntries, storedLocation, withSyncStatus } from '../loginLocations'
import { forPost } from '../pushShape'
import { withSets } from '../setsAbove'
import { requireNativeMethods } from './nativeMethods'
import type { NativeObjects } from './nativeObjects'
import { json, readAnswer as read, readList } from './shellAnswers'
import { getMarker } from './shellMarker'
import { ShellWrites } from './shellWrites'
import { newestUnderWay, readEncounter, readEncounters } from './storedEncounter'
import { fromShell } from './storedPatient'
import { explained, withAddressField } from './whyNotStored'

interface Services extends VisitSource, NativeObjects {
  readonly offlineService: DeviceEntries
}

/** Reference data that goes to the shell as plain text. */
const PLAIN_TEXTS = ['LocaleList', 'DefaultEncounterType', 'NonCodedDrugConcept']
/**
 * Decides whether `insertReferenceData` sends a value through `String` or through `json`. For
 * `RelationshipTypeMap` the key alone is not enough: an object under that key still goes as JSON.
 */
export const isPlainText = (key: string, data: unknown) =>
  PLAIN_TEXTS.includes(key) || (key === 'RelationshipTypeMap' && data === '')

/** The highest number that every shell can take. */
const ALL = 2 ** 31 - 1

/** The store of the tablet: every operation is one call into the shell, or a few. */
export class AndroidDbService implements LocalStore {
  /**
   * The current database of this window, which may differ from the one the shell has current.
   */
  private key: Database | undefined
  private metaData: Database | undefined
  private readonly names = new Map<Database, string>()
  /**
   * One `ShellWrites` for each key, kept as long as this service, so that what it knows of its
   * database, such as `isWhole`, lasts from one write to the next.
   */
  private readonly written = new Map<Database, ShellWrites>()

  constructor(private readonly services: Services) {}

  /**
   * A database named by the caller goes before the current one. Null means that neither is there;
   * look-ups that take a database hand it to the shell as it is.
   */
  private keyOf = (database: Database | undefined) => database ?? this.key ?? null

  /**
   * The shell for a call that takes no database. It has one current database for all windows, but is synchronous:
   * nothing else can come in between.
   */
  private shellAt(database?: Database) {
    const { AndroidOfflineService } = this.services
    const key = this.keyOf(database)
    // Without a key the shell stays on whatever database it had. The result should be used before
    // any `await`, since another call may turn the shell elsewhere meanwhile.
    if (key) AndroidOfflineService.init(key)
    return AndroidOfflineService
  }

  /**
   * Stricter than `shellAt`: a write with no database to go to is refused here, before the shell
   * is touched.
   */
  private writesTo(database?: Database): ShellWrites {
    const key = this.keyOf(database)
    if (!key) throw new StoreFailure('failed', 'No patient database is open')
    this.services.AndroidOfflineService.init(key)
    const writes = this.written.get(key) ?? new ShellWrites(this.services, key)
    this.written.set(key, writes)
    return writes
  }

  /**
   * Sends a single write as a group of one, so that it takes the same path as `writeGroup`; what
   * `inOrder` returns is the answer of the operation. As the method is async, a missing database
   * reaches the caller as a rejected promise.
   */
  private async write<K extends WriteOperation>(
    database: Database | undefined,
    operation: K,
    ...args: Parameters<LocalStore[K]>
  ): Promise<Awaited<ReturnType<LocalStore[K]>>> {
    return this.writesTo(database).inOrder([grouped(operation, ...args)]) as Awaited<ReturnType<LocalStore[K]>>
  }

  /** For writes that nothing else is written with. */
  private put = <T>(record: unknown, call: () => T): T => explained(this.services.AndroidOfflineService, record, call)

  async initSchema(name: string): Promise<Database> {
    // `written` gets its first entry when a database is first mended or written to. Until then
    // each call checks the shell, so opening the shared database and then a patient database
    // checks it twice.
    if (this.written.size === 0) requireNativeMethods(this.services)
    const key = this.services.AndroidOfflineService.initSchema(name)
    this.names.set(key, name)
    if (name === METADATA) this.metaData = key
    // The shared database is never mended here. A patient database without an entry in `written`
    // gives undefined, so it goes on to the lock and the mending; one that is already whole skips
    // both.
    if (name === METADATA || this.written.get(key)?.isWhole) return key
    // A save of another window may be at work on what this one would take for left behind.
    await whileLocked(SAVES, 'exclusive', async () => this.writesTo(key).mendEarlier())
    return key
  }

  /**
   * Example: after the shared database and then a patient database are opened, `key` is that of
   * the patient. Opening the shared one again leaves `key` alone. It becomes current only as long
   * as no other database has been.
   */
  init(key: Database): unknown {
    // Every change of screen opens the shared database again. A save in that moment must still go to the patient
    // database.
    if (key !== this.metaData || !this.key) this.key = key
    // Passes `this.key` and not the argument, so the shell too is turned back to the patient
    // database.
    return this.services.AndroidOfflineService.init(this.key)
  }

  getDbNames = () => this.services.offlineService.getItem<string[]>('dbNames')
  getCurrentDbName = () => this.key
  /**
   * Undefined while only the shared database is open, and also for a key that did not come from
   * `initSchema` of this instance, as the names are noted there.
   */
  getNameOfCurrent = () => (this.key && this.key !== this.metaData ? this.names.get(this.key) : undefined)

  createPatient: LocalStore['createPatient'] = (profile, database) => this.write(database, 'createPatient', profile)
  getPatientByUuid: LocalStore['getPatientByUuid'] = async (uuid, database) =>
    fromShell(read(this.services.AndroidOfflineService.getPatientByUuid(uuid, this.keyOf(database))))
  /**
   * The identifier types come from the reference data; if they are not stored, `forPost` gets
   * undefined for them.
   */
  getPatientByUuidForPost: LocalStore['getPatientByUuidForPost'] = async (uuid, database) => {
    const types = (await this.getReferenceData<readonly IdentifierType[]>('IdentifierTypes'))?.data
    return forPost(await this.getPatientByUuid(uuid, database), types)
  }
  /**
   * Takes no database, so it deletes from the current one.
   */
  deletePatientData: LocalStore['deletePatientData'] = async uuid => {
    this.shellAt().deletePatientData(uuid)
    return {}
  }
  search = async (parameters: PatientSearchParameters): Promise<PatientSearchAnswer> =>
    read(this.shellAt().search(json(withAddressField(parameters))))
  getAttributeTypes: LocalStore['getAttributeTypes'] = async () => readList(this.shellAt().getAttributeTypes())

  /**
   * Calls the imported function and not itself: a field of the class is reached only through
   * `this`. The store goes along as the first argument.
   */
  createEncounter: LocalStore['createEncounter'] = (encounter, database) =>
    createEncounter(this, this.services, encounter, database)
  insertEncounterData: LocalStore['insertEncounterData'] = (encounter, database) =>
    this.write(database, 'insertEncounterData', encounter)
  getEncountersByPatientUuid: LocalStore['getEncountersByPatientUuid'] = async (uuid, _, database) =>
    readEncounters(this.shellAt(database).getEncountersByPatientUuid(uuid))
  getEncounterByEncounterUuid: LocalStore['getEncounterByEncounterUuid'] = async (uuid, database) =>
    readEncounter(this.services.AndroidOfflineService.findEncounterByEncounterUuid(uuid, this.keyOf(database)))
  getActiveEncounter: LocalStore['getActiveEncounter'] = async ({ patientUuid, providerUuids }) => {
    // A missing row gives `Number(undefined)`, which is NaN, and the search ends with undefined.
    // Text such as '60' becomes 60.
    const session = Number((await this.getReferenceData('encounterSessionDuration'))?.data)
    if (Number.isNaN(session)) return undefined
    const encounterType = (await this.getReferenceData('DefaultEncounterType'))?.data ?? null
    // Only the first provider is looked for; with an empty list `providerUuid` is undefined.
    const query = { patientUuid, providerUuid: providerUuids[0], encounterType }
    // Fetched after both awaits, because a call that runs during them could point the shell at
    // another database.
    const shell = this.shellAt()
    return newestUnderWay(
      query,
      session,
      minutes => readEncounter(shell.findActiveEncounter(json(query), minutes)),
      () => readEncounters(shell.getEncountersByPatientUuid(patientUuid)),
    )
  }
  getPrescribedAndActiveDrugOrders: LocalStore['getPrescribedAndActiveDrugOrders'] = async query =>
    readEncounters(this.shellAt().getEncountersByVisits(json(query)))

  insertVisitData: LocalStore['insertVisitData'] = (visit, database) => this.write(database, 'insertVisitData', visit)
  getVisitByUuid: LocalStore['getVisitByUuid'] = async uuid => read(this.shellAt().getVisitByUuid(uuid))
  /**
   * With no count the shell is asked for up to 2147483647 visits. A count of 0 stays 0, since `??`
   * replaces only null and undefined.
   */
  getVisitsByPatientUuid: LocalStore['getVisitsByPatientUuid'] = async (uuid, count) =>
    readList(this.shellAt().getVisitsByPatientUuid(uuid, count ?? ALL))
  getVisitDetailsByPatientUuid: LocalStore['getVisitDetailsByPatientUuid'] = async uuid =>
    readList(this.shellAt().getVisitDetailsByPatientUuid(uuid))

  getObservationsFor: LocalStore['getObservationsFor'] = async query =>
    readList(this.shellAt().getObservationsFor(json(query)))
  getObservationsForVisit: LocalStore['getObservationsForVisit'] = async uuid =>
    readList(this.shellAt().getObservationsForVisit(uuid))
  /**
   * The shell takes the database first here, but last in its look-ups by uuid.
   */
  deleteObsByEncounterUuid: LocalStore['deleteObsByEncounterUuid'] = async (uuid, database) => {
    this.services.AndroidOfflineService.deleteByEncounterUuid(this.keyOf(database), uuid)
    return {}
  }
  insertLabOrderResults: LocalStore['insertLabOrderResults'] = (uuid, results, database) =>
    this.write(database, 'insertLabOrderResults', uuid, results)
  getLabOrderResultsForPatient: LocalStore['getLabOrderResultsForPatient'] = async query =>
    read(this.shellAt().getLabOrderResultsByPatientUuid(typeof query === 'string' ? query : query.patientUuid))

  /**
   * Goes through the writes of the current database and so fails when none is open, unlike the
   * look-ups of concepts, which need no database.
   */
  insertConceptAndUpdateHierarchy: LocalStore['insertConceptAndUpdateHierarchy'] = (data, parents) =>
    this.write(undefined, 'insertConceptAndUpdateHierarchy', data, parents)
  getConcept: LocalStore['getConcept'] = async uuid => read(this.services.AndroidConceptDbService.getConcept(uuid))
  getConceptByName: LocalStore['getConceptByName'] = async name =>
    read(this.services.AndroidConceptDbService.getConceptByName(name))
  getAllParentsInHierarchy: LocalStore['getAllParentsInHierarchy'] = async name =>
    readList(this.services.AndroidConceptDbService.getAllParentsInHierarchy(name))
  /** The shell's own hierarchy follows only one set. */
  getWithSets: LocalStore['getWithSets'] = async names =>
    withSets(names, name =>
      read<StoredConcept | undefined>(this.services.AndroidConceptDbService.getConceptByName(name)),
    )
  insertForm: LocalStore['insertForm'] = form => this.write(undefined, 'insertForm', form)
  getFormByUuid: LocalStore['getFormByUuid'] = async uuid =>
    read(this.services.AndroidFormDbService.getFormByUuid(uuid))
  getAllForms: LocalStore['getAllForms'] = async () => readList(this.services.AndroidFormDbService.getAllForms())

  getConfig: LocalStore['getConfig'] = async module => read(this.services.AndroidConfigDbService.getConfig(module))
  insertConfig: LocalStore['insertConfig'] = async (module, value, etag) =>
    this.put(value, () => read(this.services.AndroidConfigDbService.insertConfig(module, json(value), etag)))
  getReferenceData = async <T = unknown>(key: string): Promise<ReferenceRow<T> | undefined> =>
    withSyncStatus<T>(read(this.services.AndroidOfflineService.getReferenceData(key)), this.services.offlineService)
  /** The types of attributes also go into the patient database. */
  insertReferenceData: LocalStore['insertReferenceData'] = async (key, data, etag) =>
    this.put(data, () =>
      this.shellAt().insertReferenceData(key, isPlainText(key, data) ? String(data) : json(data), etag),
    )
  /**
   * `storedLocation` is called even when the shell has no row, and then gets undefined beside the
   * uuid.
   */
  getLocationByUuid: LocalStore['getLocationByUuid'] = async uuid => {
    const row = read<{ readonly value: LoginLocation } | undefined>(
      this.services.AndroidLocationDbService.getLocationByUuid(uuid),
    )
    return storedLocation(uuid, row?.value)
  }

  insertAddressHierarchy: LocalStore['insertAddressHierarchy'] = (entry, database) =>
    this.write(database, 'insertAddressHierarchy', entry)
  searchAddress: LocalStore['searchAddress'] = async query => ({
    data: readList(this.shellAt().searchAddress(json(query))),
  })
  getMarker: LocalStore['getMarker'] = async name => getMarker(this.shellAt(), name)
  insertMarker: LocalStore['insertMarker'] = (name, eventUuid, filters) =>
    this.write(undefined, 'insertMarker', name, eventUuid, filters)

  /**
   * Trace and payload are both given to `put` as the record, since either goes into this call. The
   * provider is drawn from the payload and sent as an argument of its own.
   */
  insertLog: LocalStore['insertLog'] = async (uuid, url, status, stackTrace, payload) =>
    this.put([stackTrace, payload], () =>
      this.shellAt().insertLog(uuid, url, status, json(stackTrace), json(payload), json(providerOf(payload))),
    )
  getAllLogs: LocalStore['getAllLogs'] = async () => readList(this.shellAt().getAllLogs())
  /**
   * An unknown uuid gives an empty object, so callers cannot tell a missing log by testing for
   * undefined.
   */
  getErrorLogByUuid: LocalStore['getErrorLogByUuid'] = async (uuid, database) =>
    read(this.services.AndroidOfflineService.getErrorLogByUuid(uuid, this.keyOf(database))) ?? {}
  deleteErrorFromErrorLog: LocalStore['deleteErrorFromErrorLog'] = async (uuid, database) =>
    this.shellAt(database).deleteByUuid(uuid)

  /**
   * Hands the whole group over in one call, in the order given. `void` drops the answers, and a
   * failure still rejects.
   */
  writeGroup: LocalStore['writeGroup'] = async (writes, database) => void this.writesTo(database).inOrder(writes)
  postponeObject: LocalStore['postponeObject'] = object => this.write(undefined, 'postponeObject', object)
  /**
   * A read, but one that `ShellWrites` answers, so it too rejects when no database is open.
   */
  getPostponedObjects: LocalStore['getPostponedObjects'] = async database =>
    this.writesTo(database).getPostponedObjects()
  forgetPostponedObject: LocalStore['forgetPostponedObject'] = url =>
    this.write(undefined, 'forgetPostponedObject', url)
}
