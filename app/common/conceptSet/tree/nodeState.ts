import { makeObservable, observableRef } from 'mobx'
import { type Concept, ConceptMapper } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import type { Answer, ConceptSetNodeRecord, SavedNode } from './treeNode'
import { isSavedNode } from './treeNode'
import { savedValue } from './values'

const conceptMapper = new ConceptMapper()
let lastId = 0

export const mapped = (concept: Answer): Concept => conceptMapper.map(concept)
export const labelOf = ({ shortName, name }: Concept) => shortName || name
export const newUniqueId = () => `observation_${++lastId}`

export const addMoreButtonId = ({ concept, uniqueId }: SavedNode) =>
  `${concept.name.toLowerCase().replaceAll(' ', '_')}_addmore_${uniqueId}`

/** Observes the state that rules set, and the named fields. A form has too many nodes to look through each. */
export function observe(node: object, ...fields: readonly string[]): void {
  const names = ['disabled', 'hide', 'error', ...fields]
  makeObservable(node, Object.fromEntries(names.map(name => [name, observableRef])) as never)
}

/** What a node saves. */
export function nodeRecord(
  node: SavedNode,
  saved: ObservationRecord | undefined,
  unlisted: ConceptSetNodeRecord['unlisted'] = [],
): ObservationRecord {
  const { uuid, concept, label, units, comment, voided, observationDateTime, groupMembers } = node
  return {
    ...(uuid && { uuid, encounterUuid: saved?.encounterUuid }),
    concept,
    label,
    units,
    value: savedValue(node.value, concept),
    comment,
    voided,
    observationDateTime,
    groupMembers: [...[...groupMembers].filter(isSavedNode).map(member => member.toRecord()), ...unlisted],
  }
}
