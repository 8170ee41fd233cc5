import { isPlainText } from '../../app/common/offline/store/androidDbService'
import type { Databases } from '../../app/common/offline/store/core/databases'
import { findActiveEncounter } from '../../app/common/offline/store/core/encounters'
import { insertObservationsData } from '../../app/common/offline/store/core/observations'
import { type StoreOperations, storeOperations } from '../../app/common/offline/store/core/operations'
import type { AndroidOfflineService, NativeObjects } from '../../app/common/offline/store/nativeObjects'
import { Installer } from './installer'

const json = (value: unknown): string | null => (value === undefined || value === null ? null : JSON.stringify(value))
/** An absent answer is no text at all; every other one is given as JSON. */
const text = (value: unknown): string => JSON.stringify(value)
const read = (given: string | null) => (given === null ? undefined : (JSON.parse(given) ?? undefined))

/** What the tablet's shell gives to its pages, over the store's core. */
export function nativeObjects(databases: Databases, now = () => new Date()): NativeObjects {
  const store = storeOperations(databases, now)
  return {
    AndroidOfflineService: offlineService(databases, store, now),
    AndroidConfigDbService: {
      getConfig: module => json(store.getConfig(module)),
      insertConfig: (module, value, etag) => json(store.insertConfig(module, read(value), etag)),
    },
    AndroidConceptDbService: {
      insertConceptAndUpdateHierarchy: (data, parents) => store.insertConceptAndUpdateHierarchy(read(data), read(parents)),
      getConcept: uuid => json(store.getConcept(uuid)),
      getConceptByName: name => json(store.getConceptByName(name)),
      getAllParentsInHierarchy: name => json(store.getAllParentsInHierarchy(name)),
    },
    AndroidLocationDbService: { getLocationByUuid: uuid => json({ uuid, value: store.getLocationByUuid(uuid) }) },
    AndroidFormDbService: {
      insertForm: form => store.insertForm(read(form)),
      getFormByUuid: uuid => json(store.getFormByUuid(uuid)),
      getAllForms: () => json(store.getAllForms()),
    },
    AppUpdateService: new Installer(),
  }
}

const offlineService = (databases: Databases, store: StoreOperations, now: () => Date): AndroidOfflineService => ({
  initSchema: name => store.initSchema(name),
  init: key => store.init(key),
  createPatient: request => json(store.createPatient(read(request))),
  getPatientByUuid: (uuid, key) => json(store.getPatientByUuid(uuid, key ?? undefined)),
  deletePatientData: uuid => void store.deletePatientData(uuid),
  getAttributeTypes: () => json(store.getAttributeTypes()),
  search: parameters => text(store.search(read(parameters))),

  insertEncounterData: (encounter, key) => json(store.insertEncounterData(read(encounter), key ?? undefined)),
  insertObservationData: (patientUuid, visitUuid, observations, key) =>
    insertObservationsData(databases.patients(key), patientUuid, visitUuid, read(observations) ?? []),
  findEncounterByEncounterUuid: (uuid, key) => json(store.getEncounterByEncounterUuid(uuid, key ?? undefined)),
  findActiveEncounter: (query, minutes) => json(findActiveEncounter(databases.patients(null), read(query), minutes, now())),
  getEncountersByPatientUuid: uuid => json(store.getEncountersByPatientUuid(uuid)),
  getEncountersByVisits: query => json(store.getPrescribedAndActiveDrugOrders(read(query))),
  deleteByEncounterUuid: (key, uuid) => void store.deleteObsByEncounterUuid(uuid, key ?? undefined),

  insertVisitData: (visit, key) => json(store.insertVisitData(read(visit), key ?? undefined)),
  getVisitByUuid: uuid => json(store.getVisitByUuid(uuid)),
  getVisitsByPatientUuid: (uuid, count) => json(store.getVisitsByPatientUuid(uuid, count as number)),
  getVisitDetailsByPatientUuid: uuid => json(store.getVisitDetailsByPatientUuid(uuid).map(json)),
  getObservationsFor: query => json(store.getObservationsFor(read(query))),
  getObservationsForVisit: uuid => json(store.getObservationsForVisit(uuid)),
  insertLabOrderResults: (uuid, results) => json(store.insertLabOrderResults(uuid, read(results))),
  getLabOrderResultsByPatientUuid: uuid => json(store.getLabOrderResultsForPatient(uuid)),

  getReferenceData: key => json(store.getReferenceData(key)),
  insertReferenceData: (key, data, etag) => void store.insertReferenceData(key, isPlainText(key, data) ? data : read(data), etag),
  getMarker: name => json(withFilterText(store.getMarker(name))),
  insertMarker: (name, eventUuid, filters) => json(withFilterText(store.insertMarker(name, eventUuid, read(filters) ?? null) as never)),
  insertAddressHierarchy: entry => json(store.insertAddressHierarchy(read(entry))),
  searchAddress: query => json(store.searchAddress(read(query)).data),

  insertLog: (uuid, url, status, stackTrace, payload) => void store.insertLog(uuid, url, status as number, read(stackTrace), read(payload)),
  getAllLogs: () => json(store.getAllLogs()),
  getErrorLogByUuid: (uuid, key) => json(store.getErrorLogByUuid(uuid, key ?? undefined)),
  deleteByUuid: uuid => void store.deleteErrorFromErrorLog(uuid),

  writeGroup: (writes, key) => store.writeGroup(read(writes), key ?? undefined),
  replaceEncounter: (stored, next, key) => store.replaceEncounter(read(stored), read(next), key ?? undefined),
  replacePatient: (stored, next, key) => store.replacePatient(read(stored), read(next), key ?? undefined),
  getPostponedObjects: key => json(store.getPostponedObjects(key ?? undefined)),
})

const withFilterText = (marker: { readonly filters: unknown } | undefined) => marker && { ...marker, filters: json(marker.filters) }
