import type { AddressMatch } from '../../../../records/metadata'
import { AddressFields } from '../../addressFields'
import type { AddressQuery } from '../../localStore'
import { tables } from '../schema/tables'
import { TypedText } from '../search/typedText'
import { select, upsert } from '../sql/rows'
import type { Sql, SqlValue } from '../sql/sql'

type Fields = Readonly<Record<string, unknown>>

export function insertAddressHierarchy(sql: Sql, entry: Fields): Fields {
  const level = (entry.addressHierarchyLevel ?? {}) as Fields
  sql.transaction(() => {
    upsert(sql, tables.AddressHierarchyLevel, { ...level, addressHierarchyLevelId: level.levelId })
    upsert(sql, tables.AddressHierarchyEntry, { ...entry, id: entry.addressHierarchyEntryId, levelId: level.levelId })
  })
  return entry
}

interface Entry extends Omit<AddressMatch, 'parent'> {
  readonly id: number
  readonly parentId: number | null
}

const entries = (sql: Sql, rest: string, values: readonly SqlValue[]) =>
  select<Entry>(sql, tables.AddressHierarchyEntry, ['id', 'name', 'uuid', 'userGeneratedId', 'parentId'], rest, values)

/**
 * Entries of one level of the hierarchy whose name holds the typed text, each with the entries above it. Those that are
 * the text are found first, as no further letter could bring them, then those that begin with it.
 */
export function search(
  sql: Sql,
  { addressField, searchString, parentUuid, limit = Number.POSITIVE_INFINITY }: AddressQuery,
): AddressMatch[] {
  const constant = Object.entries(AddressFields).find(([, field]) => field === addressField)?.[0] ?? null
  const [level] = sql.rows('SELECT addressHierarchyLevelId AS id FROM address_hierarchy_level WHERE addressField = ?', [
    constant,
  ])
  const [parent] = parentUuid ? entries(sql, 'WHERE uuid = ?', [parentUuid]) : []
  if (!level || (parentUuid && !parent)) return []
  const typed = new TypedText(searchString)
  const found = new Set<number>()
  for (const glob of [typed.globOfWhole, typed.globOfStart, typed.globOfCandidates])
    sql.walk(
      `SELECT id, name FROM address_hierarchy_entry WHERE levelId = ? AND name GLOB ? ${parent ? 'AND parentId = ?' : ''}`,
      [level.id ?? null, glob, ...(parent ? [parent.id] : [])],
      ({ id, name }) => {
        if (found.size < limit && typed.isIn(String(name))) found.add(Number(id))
        return found.size < limit
      },
    )
  return [...found].flatMap(id => getParentAddressById(sql, id) ?? [])
}

/** `below` are the entries that led here: a hierarchy that runs in a circle ends there. */
function withParents(
  sql: Sql,
  { id, name, uuid, userGeneratedId, parentId }: Entry,
  below: readonly number[],
): AddressMatch {
  const parent = parentId === null ? undefined : getParentAddressById(sql, parentId, [...below, id])
  return { name, uuid, userGeneratedId, ...(parent && { parent }) }
}

/** An entry by its number, with the entries above it. */
export function getParentAddressById(sql: Sql, id: number, below: readonly number[] = []): AddressMatch | undefined {
  const [entry] = below.includes(id) ? [] : entries(sql, 'WHERE id = ?', [id])
  return entry && withParents(sql, entry, below)
}
