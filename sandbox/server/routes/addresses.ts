/*
 * Answers questions about the tree of places from a list held in memory: which levels there are,
 * which entries of a level match a text, and what a single entry holds. The search gives each
 * entry with its chain of parents nested inside it, up to the top. The lookup by uuid gives a flat
 * record that points to its parent by id.
 */
import { type AddressEntry, addressEntries, addressLevels } from '../hospital/places'
import type { Routes } from '../http/answers'
import { V1 } from '../http/paths'

/** An entry as the search answers it, with the places that it lies in. */
const match = ({ name, uuid, code, parent }: AddressEntry): object => ({
  name,
  uuid,
  userGeneratedId: code,
  parent: parent ? match(parent) : null,
})

/** An entry as the event log hands it out, with its level. */
function entryRecord({ id, uuid, name, code, level, parent }: AddressEntry) {
  const { levelId, name: levelName, constant } = level
  // The parent level is read from the parent entry, so an entry at the top gets null.
  const addressHierarchyLevel = {
    levelId,
    name: levelName,
    parentLevelId: parent?.level.levelId ?? null,
    addressField: constant,
    uuid: `level-${levelId}`,
    required: constant === 'CITY_VILLAGE',
  }
  return {
    addressHierarchyEntryId: id,
    uuid,
    name,
    userGeneratedId: code,
    parentId: parent?.id ?? null,
    addressHierarchyLevel,
  }
}

export const addressRoutes = (): Routes => ({
  'GET /openmrs/module/addresshierarchy/ajax/getOrderedAddressHierarchyLevels.form': () =>
    addressLevels.map(({ name, field }) => ({ name, addressField: field, required: field === 'cityVillage' })),
  'GET /openmrs/module/addresshierarchy/ajax/getPossibleAddressHierarchyEntriesWithParents.form': request => {
    const { searchString = '', addressField, limit = '20', parentUuid } = request.req.query()
    // An entry has to lie on the asked level and contain the text, whatever its case. A parentUuid
    // narrows this to direct children; places further down do not count.
    const found = addressEntries.filter(
      ({ name, level, parent }) =>
        level.field === addressField &&
        name.toLowerCase().includes(searchString.toLowerCase()) &&
        (!parentUuid || parent?.uuid === parentUuid),
    )
    return found.slice(0, Number(limit)).map(match)
  },
  [`GET ${V1}/addressHierarchy/:uuid`]: request => {
    const entry = addressEntries.find(({ uuid }) => uuid === request.req.param('uuid'))
    return entry && entryRecord(entry)
  },
})
