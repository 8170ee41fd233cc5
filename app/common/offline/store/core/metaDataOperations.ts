/*
 * Binds the services of the metadata tables to the databases of a `Scope`, so that callers name
 * only an operation and its arguments. Each operation calls `db()` or `patients()` when it runs,
 * and none keeps a database from one call to the next. Most work on the shared metadata, but
 * markers may belong to the patient database.
 */
import type { ConceptRecord } from '../../../records/metadata'
import type { AtOnce } from '../localStore'
import type { Scope } from './scope'
import * as conceptDbService from './tables/conceptDbService'
import * as formDbService from './tables/formDbService'
import * as locationDbService from './tables/locationDbService'
import * as offlineConfigDbService from './tables/offlineConfigDbService'
import * as offlineMarkerDbService from './tables/offlineMarkerDbService'
import * as referenceDataDbService from './tables/referenceDataDbService'

/** Categories of the event log whose markers lie beside the metadata that they bring. */
const METADATA_CATEGORIES = ['offline-concepts', 'forms']

/** Operations on what all patient databases share, whichever of them is the current one. */
export function metaDataOperations({ metaData: db, patients, now }: Scope) {
  // The marker `forms` goes to the shared database, and a name not in the list to the patients'
  // one. `getMarker` and `insertMarker` must both choose by this, or a marker would be written in
  // one database and looked for in the other.
  const ofCategory = (name: string) => (METADATA_CATEGORIES.includes(name) ? db() : patients())
  const operations = {
    // `??` covers null as well as undefined: the browser app sends arguments as JSON text, where
    // an undefined one becomes null.
    insertConceptAndUpdateHierarchy: (data, parents?) =>
      conceptDbService.insertConceptAndUpdateHierarchy(db(), data, parents ?? []),
    getConcept: uuid => conceptDbService.getConcept(db(), uuid),
    getConceptByName: name => conceptDbService.getConceptByName(db(), name),
    getAllParentsInHierarchy: name => conceptDbService.getAllParentsInHierarchy(db(), name),
    getWithSets: names => conceptDbService.getWithSets(db(), names),

    insertForm: form => formDbService.insertForm(db(), form),
    getFormByUuid: uuid => formDbService.getFormByUuid(db(), uuid),
    getAllForms: () => formDbService.getAllForms(db()),

    getConfig: module => offlineConfigDbService.getConfig(db(), module),
    insertConfig: (key, value, etag) => offlineConfigDbService.insertConfig(db(), { key, value, etag }),
    getReferenceData: key => referenceDataDbService.getReferenceData(db(), key),
    // Hands `patients` over uncalled, so that a patient database is asked for only if the service
    // calls it.
    insertReferenceData: (key, data, etag) =>
      referenceDataDbService.insertReferenceData(db(), patients, { key, data, etag }),

    getMarker: name => offlineMarkerDbService.getMarker(ofCategory(name), name),
    insertMarker: (markerName, lastReadEventUuid, filters) =>
      offlineMarkerDbService.insertMarker(ofCategory(markerName), {
        markerName,
        lastReadEventUuid,
        filters,
        lastReadTime: now().toISOString(),
      }),
  } satisfies AtOnce
  // The operations added here stand outside the `satisfies AtOnce` check, so they spell out their
  // parameter types.
  return {
    ...operations,
    // The transaction makes the update of the children take effect as a whole or not at all.
    updateChildren: (concept: ConceptRecord) => db().transaction(() => conceptDbService.updateChildren(db(), concept)),
    updateParentJson: (concept: ConceptRecord) =>
      db().transaction(() => conceptDbService.updateParentJson(db(), concept)),
    getLocationByUuid: (uuid: string) => locationDbService.getLocationByUuid(db(), uuid),
  }
}
