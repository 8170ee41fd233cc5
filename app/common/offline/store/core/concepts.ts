import type { ConceptParent, ConceptRecord, StoredConcept } from '../../../records/metadata'
import type { Sql } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'

interface ConceptData {
  readonly results: readonly ConceptRecord[]
}

const columns = ['data', 'uuid', 'name', 'parents']

export const getConcept = (sql: Sql, uuid: string): StoredConcept | undefined =>
  select<StoredConcept>(sql, tables.Concept, columns, 'WHERE uuid = ?', [uuid])[0]

export const getConceptByName = (sql: Sql, name: string): StoredConcept | undefined =>
  select<StoredConcept>(sql, tables.Concept, columns, 'WHERE name = ? LIMIT 1', [name])[0]

/** Stores a concept and its set members, each as a concept of its own, and renews the copies of it in the sets that hold it. */
export function insertConceptAndUpdateHierarchy(sql: Sql, data: ConceptData, parents: readonly ConceptParent[] = []): void {
  const [concept] = data.results
  if (!concept) return
  sql.transaction(() => {
    storeConcept(sql, data, parents)
    const asParent = { conceptName: concept.name.name, uuid: concept.uuid }
    const members = concept.setMembers?.filter(({ uuid }) => uuid !== concept.uuid) ?? []
    for (const member of members) storeConcept(sql, { results: [member] }, [asParent])
    renewInParents(sql, concept, new Set([concept.uuid]))
  })
}

/** Keeps the parents that were learnt before, in the order they were learnt. */
function storeConcept(sql: Sql, data: ConceptData, parents: readonly ConceptParent[]): void {
  const concept = data.results[0] as ConceptRecord
  const known = getConcept(sql, concept.uuid)?.parents.parentConcepts ?? []
  const learnt = parents.filter(parent => !known.some(({ conceptName, uuid }) => conceptName === parent.conceptName && uuid === parent.uuid))
  upsert(sql, tables.Concept, { data, uuid: concept.uuid, name: concept.name.name, parents: { parentConcepts: [...known, ...learnt] } })
}

/** Each set is renewed once, so that one which holds itself comes to an end. */
function renewInParents(sql: Sql, concept: ConceptRecord, renewed: Set<string>): void {
  for (const { uuid } of getConcept(sql, concept.uuid)?.parents.parentConcepts ?? []) {
    const stored = renewed.has(uuid) ? undefined : getConcept(sql, uuid)
    const [parent] = stored?.data.results ?? []
    if (!stored || !parent) continue
    renewed.add(uuid)
    const setMembers = parent.setMembers?.map(member => (member.uuid === concept.uuid ? concept : member))
    const next = { ...parent, setMembers }
    upsert(sql, tables.Concept, { ...stored, data: { ...stored.data, results: [next] } })
    renewInParents(sql, next, renewed)
  }
}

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
