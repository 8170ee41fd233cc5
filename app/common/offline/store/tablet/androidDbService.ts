import type { LoginLocation, Marker, ReferenceRow } from '../../../records/metadata'
import type { PatientProfile, PersonAttribute } from '../../../records/patient'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import { METADATA } from '../core/schema/initializeOfflineSchema'
import { createEncounter, type VisitSource } from '../createEncounter'
import { providerOf } from '../errorProvider'
import type { Database, LocalStore } from '../localStore'
import { type DeviceEntries, storedLocation, withSyncStatus } from '../loginLocations'
import { forPost } from '../pushShape'
import type { Answer, NativeObjects } from './nativeObjects'
import { readAnswer as read } from './shellAnswers'

interface Services extends VisitSource, Omit<NativeObjects, 'AppUpdateService'> {
  readonly offlineService: DeviceEntries & { setItem(key: string, value: unknown): void }
}

/** The entry that tells which database any window has last given to the shell. */
const GIVEN_LAST = 'shellDatabase'

/** Reference data that goes to the shell as plain text. */
const PLAIN_TEXTS = ['LocaleList', 'DefaultEncounterType', 'NonCodedDrugConcept']
export const isPlainText = (key: string, data: unknown) =>
  PLAIN_TEXTS.includes(key) || (key === 'RelationshipTypeMap' && data === '')

const json = (value: unknown): string => JSON.stringify(value ?? null)
/** For calls that answer nothing but their failure. */
const done = (answer: Answer) => read<object | undefined>(answer) ?? {}

/** The store of the tablet: every operation is a call into the shell, which runs the store's core. */
export class AndroidDbService implements LocalStore {
  private key: Database | undefined

  constructor(private readonly services: Services) {}

  /** The shell, at this page's database. It has one current database for all windows. */
  private get shell() {
    if (this.key && this.key !== this.services.offlineService.getItem(GIVEN_LAST)) this.give(this.key)
    return this.services.AndroidOfflineService
  }

  private give(key: Database): unknown {
    const { AndroidOfflineService, offlineService } = this.services
    if (key !== offlineService.getItem(GIVEN_LAST)) offlineService.setItem(GIVEN_LAST, key)
    return AndroidOfflineService.init(key)
  }

  private keyOf = (database: Database | undefined) => database ?? this.key ?? null

  /**
   * The shell for a call that takes no database. A write doesn't rely on the entry, which may reach this window late.
   * The shell is synchronous, so nothing else can come in between.
   */
  private shellAt(database?: Database) {
    const key = this.keyOf(database)
    if (key) this.give(key)
    return this.services.AndroidOfflineService
  }

  initSchema = async (name: string): Promise<Database> => this.shell.initSchema(name)

  init(key: Database): unknown {
    // Every change of screen opens the shared database again. A save in that moment must still go to the patient
    // database.
    if (key !== METADATA || !this.key) this.key = key
    return this.give(this.key)
  }

  getDbNames = () => this.services.offlineService.getItem<string[]>('dbNames')
  getCurrentDbName = () => this.key

  createPatient: LocalStore['createPatient'] = async (profile, database) =>
    read(this.shellAt(database).createPatient(json(profile)))
  getPatientByUuid: LocalStore['getPatientByUuid'] = async (uuid, database) =>
    withHydratedLast(read(this.shell.getPatientByUuid(uuid, this.keyOf(database))))
  getPatientByUuidForPost: LocalStore['getPatientByUuidForPost'] = async (uuid, database) =>
    forPost(await this.getPatientByUuid(uuid, database))
  deletePatientData: LocalStore['deletePatientData'] = async uuid => done(this.shellAt().deletePatientData(uuid))
  search = async (parameters: PatientSearchParameters): Promise<PatientSearchAnswer> =>
    read(this.shell.search(json(parameters)))
  getAttributeTypes: LocalStore['getAttributeTypes'] = async () => read(this.shell.getAttributeTypes())

  createEncounter: LocalStore['createEncounter'] = (encounter, database) =>
    createEncounter(this, this.services, encounter, database)
  /**
   * The shell stores the observations with it. A second call for them could fail when the encounter is stored already.
   */
  insertEncounterData: LocalStore['insertEncounterData'] = async (encounter, database) =>
    read(this.shell.insertEncounterData(json(encounter), this.keyOf(database)))
  getEncountersByPatientUuid: LocalStore['getEncountersByPatientUuid'] = async (uuid, _, database) =>
    read((database ? this.shellAt(database) : this.shell).getEncountersByPatientUuid(uuid))
  getEncounterByEncounterUuid: LocalStore['getEncounterByEncounterUuid'] = async (uuid, database) =>
    read(this.shell.findEncounterByEncounterUuid(uuid, this.keyOf(database)))
  getActiveEncounter: LocalStore['getActiveEncounter'] = async ({ patientUuid, providerUuids }) => {
    const session = Number((await this.getReferenceData('encounterSessionDuration'))?.data)
    if (Number.isNaN(session)) return undefined
    const encounterType = (await this.getReferenceData('DefaultEncounterType'))?.data ?? null
    return read(
      this.shell.findActiveEncounter(json({ patientUuid, providerUuid: providerUuids[0], encounterType }), session),
    )
  }
  getPrescribedAndActiveDrugOrders: LocalStore['getPrescribedAndActiveDrugOrders'] = async query =>
    read(this.shell.getEncountersByVisits(json(query)))

  insertVisitData: LocalStore['insertVisitData'] = async (visit, database) =>
    read(this.shell.insertVisitData(json(visit), this.keyOf(database)))
  getVisitByUuid: LocalStore['getVisitByUuid'] = async uuid => read(this.shell.getVisitByUuid(uuid))
  getVisitsByPatientUuid: LocalStore['getVisitsByPatientUuid'] = async (uuid, count) =>
    read(this.shell.getVisitsByPatientUuid(uuid, count ?? null))
  getVisitDetailsByPatientUuid: LocalStore['getVisitDetailsByPatientUuid'] = async uuid =>
    read(this.shell.getVisitDetailsByPatientUuid(uuid))

  getObservationsFor: LocalStore['getObservationsFor'] = async query => read(this.shell.getObservationsFor(json(query)))
  getObservationsForVisit: LocalStore['getObservationsForVisit'] = async uuid =>
    read(this.shell.getObservationsForVisit(uuid))
  deleteObsByEncounterUuid: LocalStore['deleteObsByEncounterUuid'] = async (uuid, database) =>
    done(this.shell.deleteByEncounterUuid(this.keyOf(database), uuid))
  insertLabOrderResults: LocalStore['insertLabOrderResults'] = async (uuid, results, database) =>
    read(this.shellAt(database).insertLabOrderResults(uuid, json(results)))
  getLabOrderResultsForPatient: LocalStore['getLabOrderResultsForPatient'] = async query =>
    read(this.shell.getLabOrderResultsByPatientUuid(typeof query === 'string' ? query : query.patientUuid))

  insertConceptAndUpdateHierarchy: LocalStore['insertConceptAndUpdateHierarchy'] = async (data, parents) =>
    done(
      this.services.AndroidConceptDbService.insertConceptAndUpdateHierarchy(json(data), parents ? json(parents) : null),
    )
  getConcept: LocalStore['getConcept'] = async uuid => read(this.services.AndroidConceptDbService.getConcept(uuid))
  getConceptByName: LocalStore['getConceptByName'] = async name =>
    read(this.services.AndroidConceptDbService.getConceptByName(name))
  getAllParentsInHierarchy: LocalStore['getAllParentsInHierarchy'] = async name =>
    read(this.services.AndroidConceptDbService.getAllParentsInHierarchy(name))
  insertForm: LocalStore['insertForm'] = async form => done(this.services.AndroidFormDbService.insertForm(json(form)))
  getFormByUuid: LocalStore['getFormByUuid'] = async uuid =>
    read(this.services.AndroidFormDbService.getFormByUuid(uuid))
  getAllForms: LocalStore['getAllForms'] = async () => read(this.services.AndroidFormDbService.getAllForms())

  getConfig: LocalStore['getConfig'] = async module => read(this.services.AndroidConfigDbService.getConfig(module))
  insertConfig: LocalStore['insertConfig'] = async (module, value, etag) =>
    read(this.services.AndroidConfigDbService.insertConfig(module, json(value), etag))
  getReferenceData = async <T = unknown>(key: string): Promise<ReferenceRow<T> | undefined> =>
    withSyncStatus<T>(read(this.shell.getReferenceData(key)), this.services.offlineService)
  insertReferenceData: LocalStore['insertReferenceData'] = async (key, data, etag) =>
    done(this.shell.insertReferenceData(key, isPlainText(key, data) ? String(data) : json(data), etag))
  getLocationByUuid: LocalStore['getLocationByUuid'] = async uuid => {
    const row = read<{ readonly value: LoginLocation } | undefined>(
      this.services.AndroidLocationDbService.getLocationByUuid(uuid),
    )
    return storedLocation(uuid, row?.value)
  }

  insertAddressHierarchy: LocalStore['insertAddressHierarchy'] = async (entry, database) =>
    read(this.shellAt(database).insertAddressHierarchy(json(entry)))
  searchAddress: LocalStore['searchAddress'] = async query => ({ data: read(this.shell.searchAddress(json(query))) })
  getMarker: LocalStore['getMarker'] = async name => {
    const marker = read<ShellMarker | undefined>(this.shell.getMarker(name))
    return marker && withFilters(marker)
  }
  insertMarker: LocalStore['insertMarker'] = async (name, eventUuid, filters) =>
    withFilters(read(this.shellAt().insertMarker(name, eventUuid, json(filters))))

  insertLog: LocalStore['insertLog'] = async (uuid, url, status, stackTrace, payload) =>
    read(this.shellAt().insertLog(uuid, url, status, json(stackTrace), json(payload), json(providerOf(payload))))
  getAllLogs: LocalStore['getAllLogs'] = async () => read(this.shell.getAllLogs()) ?? []
  getErrorLogByUuid: LocalStore['getErrorLogByUuid'] = async (uuid, database) =>
    read(this.shell.getErrorLogByUuid(uuid, this.keyOf(database)))
  deleteErrorFromErrorLog: LocalStore['deleteErrorFromErrorLog'] = async (uuid, database) =>
    done(this.shellAt(database).deleteByUuid(uuid))

  writeGroup: LocalStore['writeGroup'] = async (writes, database) =>
    read(this.shell.writeGroup(json(writes), this.keyOf(database)))
  replaceEncounter: LocalStore['replaceEncounter'] = async (stored, next, database) =>
    read(this.shell.replaceEncounter(json(stored), json(next), this.keyOf(database)))
  postponeObject: LocalStore['postponeObject'] = object =>
    this.writeGroup([{ operation: 'postponeObject', args: [object] }])
  getPostponedObjects: LocalStore['getPostponedObjects'] = async database =>
    read(this.shell.getPostponedObjects(this.keyOf(database)))
  forgetPostponedObject: LocalStore['forgetPostponedObject'] = url =>
    this.writeGroup([{ operation: 'forgetPostponedObject', args: [url] }])
}

/** The shell gives a marker's filters as a text in the text. */
type ShellMarker = Omit<Marker, 'filters'> & { readonly filters: string | null }

const withFilters = (marker: ShellMarker): Marker => ({ ...marker, filters: read(marker.filters) ?? null })

/** A shell may give a record's fields in any order; of a coded attribute, `hydratedObject` is to come last. */
function withHydratedLast(profile: PatientProfile | undefined): PatientProfile | undefined {
  if (!profile?.patient.person.attributes) return profile
  const { person } = profile.patient
  const reordered = ({ hydratedObject, ...others }: PersonAttribute) =>
    hydratedObject === undefined ? others : { ...others, hydratedObject }
  return {
    ...profile,
    patient: { ...profile.patient, person: { ...person, attributes: person.attributes?.map(reordered) } },
  }
}
