/*
 * Gives pages the native objects of a tablet, built on the same store core as the app. Arguments
 * and answers that are not plain values cross as JSON texts: a method parses what it gets, calls
 * the core and turns the result into text again. `bridged` guards the calls, and all objects made
 * together share the databases and the key that `init` set last.
 */
import type { Databases } from '../../app/common/offline/store/core/databases'
import { type StoreOperations, storeOperations } from '../../app/common/offline/store/core/operations'
import type { Sql } from '../../app/common/offline/store/core/sql/sql'
import { insertEncounter } from '../../app/common/offline/store/core/tables/encounterDbService'
import { insertObservationsData, observations } from '../../app/common/offline/store/core/tables/observationDbService'
import type { ObservationQuery, StoredEncounter } from '../../app/common/offline/store/localStore'
import { isPlainText } from '../../app/common/offline/store/tablet/androidDbService'
import type { AndroidOfflineService, NativeObjects } from '../../app/common/offline/store/tablet/nativeObjects'
import type { EncounterTransaction, ObservationRecord } from '../../app/common/records/encounter'
import type { Marker } from '../../app/common/records/metadata'
import { clock } from '../../app/common/util/dates/clock'
import { DateUtil } from '../../app/common/util/dates/dateUtil'
import { bridged } from './bridge'
import { Installer } from './installer'
import { createPatient } from './patients'
import { required } from './required'

/**
 * Only undefined and null become null here; 0, false and an empty text still go as JSON.
 */
const json = (value: unknown): string | null => (value === undefined || value === null ? null : JSON.stringify(value))
/** An empty list may be nothing in a shell, so here it is. */
const list = (values: readonly unknown[]): string | null => (values.length ? JSON.stringify(values) : null)
/**
 * A null argument is read as null, where parsing an undefined value would throw.
 */
const read = (given: string | null) => JSON.parse(given ?? 'null')

/** What the tablet's shell gives to its pages, over the store's core. */
export function nativeObjects(databases: Databases, now = () => clock.now()): NativeObjects {
  // The key given to `init` last. Until then it is undefined.
  let current: string | undefined
  // Made anew for each call, because `init` may have changed the key since the last one.
  const store = () => storeOperations(databases, current, now)
  // Null counts as no key, as undefined does, and leads to the current one.
  const patients = (key?: string | null) => databases.ofPatients(key ?? current)
  const opening = {
    initSchema: (name: string) => store().initSchema(name),
    init: (key: string) => {
      current = key
    },
  }
  // The updater stays outside `bridged`, which copies an object's own enumerable properties and so
  // would miss the methods of a class.
  return {
    AndroidOfflineService: bridged({ ...opening, ...offlineService(store, patients, now) }),
    AndroidConfigDbService: bridged({
      getConfig: module => json(store().getConfig(module)),
      insertConfig: (module, value, etag) => json(store().insertConfig(module, read(value), etag)),
    }),
    AndroidConceptDbService: bridged({
      insertConceptAndUpdateHierarchy: (data, parents) =>
        void store().insertConceptAndUpdateHierarchy(read(data), read(parents)),
      getConcept: uuid => json(store().getConcept(uuid)),
      getConceptByName: name => json(store().getConceptByName(name)),
      getAllParentsInHierarchy: name => list(store().getAllParentsInHierarchy(name)),
    }),
    AndroidLocationDbService: bridged({
      getLocationByUuid: uuid => {
        const value = store().getLocationByUuid(uuid)
        // The page gets the location wrapped together with its uuid, or null if there is none.
        return json(value && { uuid, value })
      },
    }),
    AndroidFormDbService: bridged({
      insertForm: form => void store().insertForm(read(form)),
      getFormByUuid: uuid => json(store().getFormByUuid(uuid)),
      getAllForms: () => list(store().getAllForms()),
    }),
    AppUpdateService: new Installer(),
  }
}

/**
 * Takes functions for the store and the patients' database, not the objects, so that each call
 * uses the key of its own time. Methods marked `void` drop the core's result, and the page gets
 * null from them.
 */
const offlineService = (
  store: () => StoreOperations,
  patients: (key?: string | null) => Sql,
  now: () => Date,
): Omit<AndroidOfflineService, 'init' | 'initSchema'> => ({
  createPatient: request => json(createPatient(patients(), read(request))),
  // A page passes null for a missing key, as the bridge refuses undefined. The core is given
  // undefined instead.
  getPatientByUuid: (uuid, key) => json(store().getPatientByUuid(uuid, key ?? undefined)),
  deletePatientData: uuid => void store().deletePatientData(uuid),
  getAttributeTypes: () => list(store().getAttributeTypes()),
  search: parameters => {
    required(read(parameters).addressFieldName)
    return JSON.stringify(store().search(read(parameters)))
  },

  insertEncounterData: (encounterJson, key) => {
    const encounter: EncounterTransaction = read(encounterJson)
    required(encounter.providers?.[0]?.uuid)
    insertEncounter(patients(key), encounter)
  },
  insertObservationData: (patientUuid, visitUuid, observationsJson, key) => {
    const given: readonly ObservationRecord[] = read(observationsJson)
    // The whole list is gone through before anything is inserted, so a throw here leaves no part
    // of it stored. Voided observations are exempt.
    for (const { concept, voided } of given) if (!voided) required(concept.name)
    insertObservationsData(patients(key), { patientUuid, visitUuid }, given)
  },
  findEncounterByEncounterUuid: (uuid, key) => json(store().getEncounterByEncounterUuid(uuid, key ?? undefined)),
  findActiveEncounter: (queryJson, minutes) => {
    const query = read(queryJson)
    // The type is a pattern that ignores case and may match anywhere: "consult" finds
    // "CONSULTATION".
    const type = new RegExp(String(query.encounterType), 'i')
    // An encounter must have the asked provider as its first one, and the limit itself still
    // counts: with 60 minutes at 12:00, one of 11:00 is found and one of 10:59 is not.
    const isFound = ({ encounter }: StoredEncounter) =>
      encounter.providers?.[0]?.uuid === query.providerUuid &&
      type.test(encounter.encounterType ?? '') &&
      Number(DateUtil.parse(encounter.encounterDateTime)) >= now().getTime() - minutes * 60_000
    return json(store().getEncountersByPatientUuid(query.patientUuid, {}).find(isFound))
  },
  getEncountersByPatientUuid: uuid => list(store().getEncountersByPatientUuid(uuid, {})),
  getEncountersByVisits: query => list(store().getPrescribedAndActiveDrugOrders(read(query))),
  // Here the key comes first, while the core wants the uuid first.
  deleteByEncounterUuid: (key, uuid) => void store().deleteObsByEncounterUuid(uuid, key ?? undefined),

  insertVisitData: (visit, key) => json(store().insertVisitData(read(visit), key ?? undefined)),
  getVisitByUuid: uuid => json(store().getVisitByUuid(uuid)),
  getVisitsByPatientUuid: (uuid, count) => list(store().getVisitsByPatientUuid(uuid, Number(count))),
  // Each entry is made a text before the list is, so a reader has to parse the list and then every
  // entry in it.
  getVisitDetailsByPatientUuid: uuid => list(store().getVisitDetailsByPatientUuid(uuid).map(json)),
  getObservationsFor: query => {
    const { conceptNames, patientUuid, visitUuids }: ObservationQuery = read(query)
    // `json_each` turns one bound JSON text into rows, so a list of any length needs a single
    // placeholder.
    const listed = 'IN (SELECT value FROM json_each(?))'
    // Observations without a visit are found whatever visits are asked for; with an empty list of
    // visits they are the only ones. The placeholders stand in the order of the parameters below:
    // patient, concepts, visits.
    const rest = `WHERE patientUuid = ? AND conceptName ${listed} AND (visitUuid IS NULL OR visitUuid ${listed})`
    return observations(patients(), rest, [patientUuid, json(conceptNames), json(visitUuids)])
  },
  getObservationsForVisit: uuid => observations(patients(), 'WHERE visitUuid = ?', [uuid]),
  insertLabOrderResults: (uuid, results) => json(store().insertLabOrderResults(uuid, read(results))),
  getLabOrderResultsByPatientUuid: uuid => json(store().getLabOrderResultsForPatient(uuid)),

  getReferenceData: key => json(store().getReferenceData(key)),
  // Plain text is stored as it came, since it need not be JSON that `read` could parse.
  insertReferenceData: (key, data, etag) =>
    void store().insertReferenceData(key, isPlainText(key, data) ? data : read(data), etag),
  getMarker: name => markerText(store().getMarker(name)),
  insertMarker: (name, eventUuid, filters) => json(store().insertMarker(name, eventUuid, read(filters))),
  insertAddressHierarchy: entry => json(store().insertAddressHierarchy(read(entry))),
  searchAddress: query => list(store().searchAddress(read(query)).data),

  // `_provider` is unused but has to stay: `bridged` compares the number of arguments with the
  // function's length, and a call with all six would be refused without it.
  insertLog: (uuid, url, status, stackTrace, payload, _provider) =>
    void store().insertLog(uuid, url, status, read(stackTrace), read(payload)),
  getAllLogs: () => list(store().getAllLogs()),
  getErrorLogByUuid: (uuid, key) => json(store().getErrorLogByUuid(uuid, key ?? undefined)),
  deleteByUuid: uuid => void store().deleteErrorFromErrorLog(uuid),
})

/** The filters go as a text in the text. */
const markerText = (marker: Marker | undefined) => json(marker && { ...marker, filters: json(marker.filters) })
