import { type Concept, ConceptMapper } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import type { Answer, ConceptSetNodeRecord, SavedNode } from './treeNode'
import { isSavedNode } from './treeNode'
import { isAnswer, savedValue } from './values'

const conceptMapper = new ConceptMapper()

export const mapped = (concept: Answer): Concept => conceptMapper.map(concept)
export const labelOf = ({ shortName, name }: Concept) => shortName || name

/** Whether a field of the concept can show a value. What it can't show would be saved unseen. */
export function canHold({ dataType }: Concept, value: unknown): boolean {
  if (dataType === 'Coded') return isAnswer(value)
  if (dataType === 'Boolean') return typeof value === 'boolean'
  if (dataType === 'Numeric') return typeof value === 'number' || (typeof value === 'string' && !isUnreadable(value))
  return value !== undefined
}

/** The answer that a setting names, in whichever language the server has it. */
export const answerCalled = ({ answers }: Concept, text: unknown): Concept | undefined =>
  answers
    ?.map(mapped)
    .find(({ uuid, name, shortName, names = [] }) =>
      [uuid, name, shortName, ...names.map(each => each.name)].includes(text as string),
    )

/** What a field begins with by its own settings; nothing when it can't hold that. A text names one of its answers. */
export function defaultValueOf({ defaultValue, freeTextAutocomplete }: ConceptSettings, concept: Concept): unknown {
  if (freeTextAutocomplete) return defaultValue
  const isName = concept.dataType === 'Coded' && typeof defaultValue === 'string'
  const value = isName ? answerCalled(concept, defaultValue) : defaultValue
  return canHold(concept, value) ? value : undefined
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
