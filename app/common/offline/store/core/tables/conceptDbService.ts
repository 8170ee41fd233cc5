import type { ConceptParent, ConceptRecord, StoredConcept } from '../../../../records/metadata'
import { type WithSets, withSets } from '../../setsAbove'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { StoreFailure } from '../storeFailure'

const COLUMNS = ['data', 'uuid', 'name', 'parents'] as const
/** The newest: a hospital that replaces a concept gives its name to the next. */
const BY_NAME = 'WHERE name = ? ORDER BY rowid DESC LIMIT 1'

export const getConcept = (sql: Sql, uuid: string): StoredConcept | undefined =>
  select<StoredConcept>(sql, tables.Concept, COLUMNS, 'WHERE uuid = ?', [uuid])[0]

export const getConceptByName = (sql: Sql, name: string): StoredConcept | undefined =>
  select<StoredConcept>(sql, tables.Concept, COLUMNS, BY_NAME, [name])[0]

function parentsOf(sql: Sql, uuid: string): readonly ConceptParent[] {
  const [row] = select<Pick<StoredConcept, 'parents'>>(sql, tables.Concept, ['parents'], 'WHERE uuid = ?', [uuid])
  return row?.parents.parentConcepts ?? []
}

/**
 * Stores a concept and its set members, each as a concept of its own, and renews the copies of it in the sets that hold
 * it.
 */
export function insertConceptAndUpdateHierarchy(
  sql: Sql,
  data: StoredConcept['data'],
  parents: readonly ConceptParent[],
): void {
  const concept = data.results?.[0]
  if (!concept) throw new StoreFailure('refused', 'There is no concept in what was to be stored')
  sql.transaction(() => {
    storeConcept(sql, concept, parents)
    updateChildren(sql, concept)
    updateParentJson(sql, concept)
  })
}

/** Keeps the parents that were learnt before, in the order they were learnt. */
function storeConcept(sql: Sql, concept: ConceptRecord, parents: readonly ConceptParent[]): void {
  const known = parentsOf(sql, concept.uuid)
  const learnt = parents.filter(
    parent => !known.some(({ conceptName, uuid }) => conceptName === parent.conceptName && uuid === parent.uuid),
  )
  upsert(sql, tables.Concept, {
    data: { results: [concept] },
    uuid: concept.uuid,
    name: concept.name?.name,
    parents: { parentConcepts: [...known, ...learnt] },
  })
  // A new device may hear of it after the one that has its name now.
  if (concept.retired)
    sql.run('UPDATE concept SET rowid = (SELECT min(rowid) FROM concept) - 1 WHERE uuid = ?', [concept.uuid])
}

/** Stores each member of a set as a concept of its own, which the set holds. */
export function updateChildren(sql: Sql, { uuid, name, setMembers }: ConceptRecord): void {
  // A set's copy of itself is less than the set.
  for (const member of setMembers ?? [])
    if (member.uuid !== uuid) storeConcept(sql, member, [{ conceptName: name.name, uuid }])
}

/** Renews the copy of a concept in every set above it. */
export function updateParentJson(sql: Sql, concept: ConceptRecord): void {
  const renewed = new Map([[concept.uuid, concept]])
  for (const uuid of setsAbove(sql, concept.uuid)) {
    const set = getConcept(sql, uuid)?.data.results[0]
    if (!set) continue
    const next = { ...set, setMembers: set.setMembers?.map(member => renewed.get(member.uuid) ?? member) }
    storeConcept(sql, next, [])
    renewed.set(uuid, next)
  }
}

/**
 * Each once, also where sets hold themselves; and each after those among them that it holds, by however many ways it
 * holds them.
 */
function setsAbove(sql: Sql, conceptUuid: string): string[] {
  const seen = new Set([conceptUuid])
  const topDown: string[] = []
  const climb = (from: string) => {
    for (const { uuid } of parentsOf(sql, from)) {
      if (seen.has(uuid)) continue
      seen.add(uuid)
      climb(uuid)
      topDown.push(uuid)
    }
  }
  climb(conceptUuid)
  return topDown.reverse()
}

/** Reads only where each concept is held: the sets themselves are the largest records of all. */
export const getWithSets = (sql: Sql, names: readonly string[]): WithSets =>
  withSets(names, name => select<StoredConcept>(sql, tables.Concept, ['uuid', 'parents'], BY_NAME, [name])[0])

/** The names from a concept up through the first set that holds each. */
export function getAllParentsInHierarchy(sql: Sql, name: string): string[] {
  const names: string[] = []
  let concept = getConceptByName(sql, name)
  while (concept && !names.includes(concept.name)) {
    names.push(concept.name)
    const [parent] = concept.parents.parentConcepts
    concept = parent && getConceptByName(sql, parent.conceptName)
  }
  return names
}
