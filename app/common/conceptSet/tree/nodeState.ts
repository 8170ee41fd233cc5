import { type Concept, ConceptMapper } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import type { Answer, ConceptSetNodeRecord, SavedNode } from './treeNode'
import { isSavedNode } from './treeNode'
import { savedValue } from './values'

const conceptMapper = new ConceptMapper()

export const mapped = (concept: Answer): Concept => conceptMapper.map(concept)
export const labelOf = ({ shortName, name }: Concept) => shortName || name

/**
 * A text that is configured for a coded field names one of its answers. As a text it would be saved without being
 * shown, so one that names none gives no value.
 */
export function defaultValueOf({ defaultValue, freeTextAutocomplete }: ConceptSettings, concept: Concept): unknown {
  if (concept.dataType !== 'Coded' || freeTextAutocomplete || typeof defaultValue !== 'string') return defaultValue
  return concept.answers
    ?.map(mapped)
    .find(({ uuid, name, shortName }) => [uuid, name, shortName].includes(defaultValue))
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
