import { type Concept, ConceptMapper } from '../../domain/conceptMapper'
import { plainValue } from '../../domain/merge/observations/observationContent'
import type { ObservationRecord } from '../../records/encounter'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import type { Answer, ConceptSetNodeRecord, SavedNode } from './treeNode'
import { isSavedNode } from './treeNode'
import { isAnswer, isOutside, savedValue } from './values'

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
export function defaultValueOf({ defaultValue }: ConceptSettings, concept: Concept): unknown {
  const isName = concept.dataType === 'Coded' && typeof defaultValue === 'string'
  const value = isName ? answerCalled(concept, defaultValue) : defaultValue
  return canHold(concept, value) ? value : undefined
}

/** Where a saved observation stands. Without that it would be missing from the data-defined form that it is part of. */
const PLACE = ['formNamespace', 'formFieldPath', 'orderUuid']

export const placeIn = (saved: ObservationRecord) =>
  Object.fromEntries(PLACE.filter(field => saved[field]).map(field => [field, saved[field]]))

/** A mark that a data-defined form has set says something of its value, so a new value is judged anew. */
function markOf({ interpretation, value: before }: ObservationRecord, value: unknown, concept: Concept) {
  if (!interpretation) return {}
  const isSame = String(plainValue(value)) === String(plainValue(before))
  const isAbnormal = concept.dataType === 'Numeric' && isOutside(value, concept.lowNormal, concept.hiNormal)
  return { interpretation: isSame ? interpretation : isAbnormal ? 'ABNORMAL' : null }
}

/** What a node saves. */
export function nodeRecord(
  node: SavedNode,
  saved: ObservationRecord | undefined,
  unlisted: ConceptSetNodeRecord['unlisted'] = [],
): ObservationRecord {
  const { uuid, concept, label, units, comment, voided, observationDateTime, groupMembers } = node
  const value = savedValue(node.value, concept)
  return {
    ...(uuid && { uuid, encounterUuid: saved?.encounterUuid }),
    ...(saved && { ...placeIn(saved), ...markOf(saved, value, concept) }),
    concept,
    label,
    units,
    value,
    comment,
    voided,
    observationDateTime,
    groupMembers: [...[...groupMembers].filter(isSavedNode).map(member => member.toRecord()), ...unlisted],
  }
}
