/*
 * Stores address entries together with their levels, and finds entries by typed text. A search
 * first turns the address field into the id of its level, then looks for names within that level,
 * below one parent if asked, and last climbs by `parentId` to give each match its ancestors.
 */
import type { AddressMatch } from '../../../records/metadata'
import { AddressFields } from '../addressFields'
import type { AddressQuery } from '../localStore'
import type { Sql, SqlValue } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'
import { TypedText } from './typedText'

type Fields = Readonly<Record<string, unknown>>

export function insertAddressHierarchy(sql: Sql, entry: Fields): Fields {
  const { levelId, name, parentLevelId, addressField, uuid, required } = (entry.addressHierarchyLevel ?? {}) as Fields
  const { addressHierarchyEntryId: id, parentId, userGeneratedId } = entry
  // One transaction, so that an entry is never stored without its level.
  sql.transaction(() => {
    upsert(sql, tables.AddressHierarchyLevel, { addressHierarchyLevelId: levelId, name, parentLevelId, addressField, uuid, required })
    upsert(sql, tables.AddressHierarchyEntry, { id, name: entry.name, levelId, parentId, userGeneratedId, uuid: entry.uuid })
  })
  return entry
}

interface Entry {
  readonly id: number
  readonly name: string
  readonly uuid: string
  readonly userGeneratedId: string | null
  readonly parentId: number | null
}

const entries = (sql: Sql, rest: string, values: readonly SqlValue[]) =>
  select<Entry>(sql, tables.AddressHierarchyEntry, ['id', 'name', 'uuid', 'userGeneratedId', 'parentId'], rest, values)

/** Entries of one level of the hierarchy whose name holds the typed text, each with the entries above it. */
export function searchAddress(sql: Sql, { addressField, searchString, parentUuid, limit }: AddressQuery): AddressMatch[] {
  // The level table holds the key from `AddressFields`, while the query names the field, so this
  // looks the key up by its value. An unknown field gives null, which `=` matches with no row, and
  // the search ends empty.
  const constant = Object.entries(AddressFields).find(([, field]) => field === addressField)?.[0] ?? null
  const [level] = sql.rows('SELECT addressHierarchyLevelId AS id FROM address_hierarchy_level WHERE addressField = ?', [constant])
  const [parent] = parentUuid ? entries(sql, 'WHERE uuid = ?', [parentUuid]) : []
  // A parent that was asked for but isn't stored means no matches. Going on would search the whole
  // level instead.
  if (!level || (parentUuid && !parent)) return []
  const named = [level.id ?? null, new TypedText(searchString).globInAnyCase]
  const found = parent
    ? entries(sql, 'WHERE levelId = ? AND name GLOB ? AND parentId = ? LIMIT ?', [...named, parent.id, limit])
    : entries(sql, 'WHERE levelId = ? AND name GLOB ? LIMIT ?', [...named, limit])
  return found.map(entry => withParents(sql, entry, []))
}

/**
 * `below` holds the ids from the match up to this entry, and a parent already among them ends the
 * climb. If 7 lies under 3 and 3 under 7, the path grows from [7] to [7, 3], and 3 is given no
 * parent.
 */
function withParents(sql: Sql, { id, name, uuid, userGeneratedId, parentId }: Entry, below: readonly number[]): AddressMatch {
  const path = [...below, id]
  const [parent] = parentId === null || path.includes(parentId) ? [] : entries(sql, 'WHERE id = ?', [parentId])
  return { name, uuid, userGeneratedId, ...(parent && { parent: withParents(sql, parent, path) }) }
}
