import type { LoginLocation } from '../../../records/metadata'
import { getMarker, insertMarker } from './bookkeeping'
import * as concepts from './concepts'
import type { Databases } from './databases'
import * as metadata from './metadata'
import type { StoreOperations } from './operations'
import { type AttributeType, insertAttributeTypes } from './patients'

/** Categories of the event log whose markers lie beside the metadata that they bring. */
const METADATA_CATEGORIES = ['offline-concepts', 'forms']

/** Operations on what all patient databases share, whichever of them is the current one. */
export function metaDataOperations(databases: Databases, now: () => Date) {
  const db = () => databases.metaData
  const ofCategory = (name: string) => (METADATA_CATEGORIES.includes(name) ? db() : databases.patients(null))
  return {
    insertConceptAndUpdateHierarchy: (data, parents) => concepts.insertConceptAndUpdateHierarchy(db(), data, parents ?? []),
    getConcept: uuid => concepts.getConcept(db(), uuid),
    getConceptByName: name => concepts.getConceptByName(db(), name),
    getAllParentsInHierarchy: name => concepts.getAllParentsInHierarchy(db(), name),

    insertForm: form => metadata.insertForm(db(), form),
    getFormByUuid: uuid => metadata.getFormByUuid(db(), uuid),
    getAllForms: () => metadata.getAllForms(db()),

    getConfig: module => metadata.getConfig(db(), module),
    insertConfig: (module, value, etag) => metadata.insertConfig(db(), module, value, etag),
    getReferenceData: key => metadata.getReferenceData(db(), key),
    insertReferenceData: (key, data, etag) => {
      const results = (data as { readonly results?: readonly unknown[] } | null)?.results ?? []
      if (key === 'PersonAttributeType') insertAttributeTypes(databases.patients(null), results as readonly AttributeType[])
      db().transaction(() => {
        metadata.insertReferenceData(db(), key, data, etag)
        if (key === 'LoginLocations') metadata.insertLocations(db(), results as readonly LoginLocation[])
      })
    },
    getLocationByUuid: uuid => metadata.getLocationByUuid(db(), uuid),

    getMarker: name => getMarker(ofCategory(name), name),
    insertMarker: (markerName, lastReadEventUuid, filters) =>
      insertMarker(ofCategory(markerName), { markerName, lastReadEventUuid, filters, lastReadTime: now().toISOString() }),
  } satisfies Partial<StoreOperations>
}
