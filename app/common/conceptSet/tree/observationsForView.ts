import type { Concept } from '../../domain/conceptMapper'
import { sinceText, writtenValue } from '../../domain/obs/writtenValue'
import type { ObservationSource } from '../../domain/observationFilter'
import type { Translation } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import { saysAbnormal } from '../../ui/abnormal'
import { recordNames } from '../../util/constants/constants'
import { groupBy } from '../../util/groupBy'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import type { MultiSelectObservation } from './multiSelectObservation'
import { classOf, memberOfClass, primaryMember } from './primaryMember'
import { answerLabel, isAnswer, isValue, nameOrValue } from './values'

/** One line of a summary. */
export interface ObservationDisplayRecord {
  readonly value: unknown
  readonly abnormalObs?: { readonly value?: unknown }
  readonly duration?: { readonly value?: unknown }
  readonly provider: unknown
  readonly label: string
  readonly observationDateTime: unknown
  readonly concept: Concept
  readonly comment: unknown
  readonly uuid: string | undefined
}

/** A multi-select node stands for itself: its answers are `getValues()`. */
export type ObservationForView = ObservationDisplayRecord | MultiSelectObservation

/** Nodes and records are read alike; what only one of them has is unset on the other. */
type Entry = ObservationRecord
type Translate = Translation['translate']

const liveMembers = ({ groupMembers = [] }: Entry) => (groupMembers ?? []).filter(({ voided }) => !voided)
const asMultiSelect = (entry: Entry) => (entry.isMultiSelect ? (entry as unknown as MultiSelectObservation) : undefined)

function getObservationDisplayValue(entry: Entry, translate: Translate = String): unknown {
  const { value } = entry
  if (entry.isMultiSelect) return asMultiSelect(entry)?.getValues().join(', ')
  if (typeof value === 'boolean') return translate(value ? 'Yes' : 'No')
  if (!isValue(value)) return ''
  return isAnswer(value) ? answerLabel(value) : value
}

/** The answers of a group on one line. */
export const getGridObservationDisplayValue = (grid: Entry, translate?: Translate): string =>
  liveMembers(grid)
    .filter(({ hidden }) => !hidden)
    .map(entry => writtenValue({ concept: entry.concept, value: getObservationDisplayValue(entry, translate) }))
    .filter(text => text !== '')
    .join(', ')

function createObservationForDisplay(entry: Entry, value: unknown, more = {}): ObservationDisplayRecord[] {
  const { provider, observationDateTime, comment, uuid } = entry
  const concept = entry.concept as Concept
  // A device stores no short names with concepts, only the label that the field had.
  const label = concept.shortName || (entry.label as string | undefined) || concept.name
  return value === '' ? [] : [{ value, provider, label, observationDateTime, concept, comment, uuid, ...more }]
}

/** A form marks the value itself as abnormal, where a template has a member for it. */
const markOf = ({ interpretation }: Entry) => (saysAbnormal(interpretation) ? { abnormalObs: { value: true } } : {})

function detailsForDisplay(entry: Entry, translate?: Translate): ObservationDisplayRecord[] {
  const members = liveMembers(entry)
  const answering = (entry.primaryObs as Entry | undefined) ?? primaryMember(members)
  const isAnswered = answering && !answering.voided && isValue(answering.value)
  const unknown = memberOfClass(members, recordNames.unknownConceptClassName)
  const primary = isAnswered ? answering : unknown?.value === true ? unknown : undefined
  if (!primary) return []
  const text = getObservationDisplayValue({ concept: primary.concept, value: nameOrValue(primary.value) }, translate)
  const duration = memberOfClass(members, recordNames.durationConceptClassName)
  const abnormalObs = memberOfClass(members, recordNames.abnormalConceptClassName)
  const value = duration ? `${text} ${sinceText(duration.value, translate)}` : text
  return createObservationForDisplay(entry, value, { concept: primary.concept, abnormalObs, duration })
}

function forView(entry: Entry, config: ConceptSetUi, translate?: Translate): ObservationForView[] {
  const field = asMultiSelect(entry)
  if (field) return field.atLeastOneValueSet() ? [field] : []
  if (classOf(entry) === recordNames.conceptDetailsClassName) return detailsForDisplay(entry, translate)
  // Concepts that a device stores don't say whether they are sets.
  if (!entry.concept.set && !entry.groupMembers?.length)
    return entry.hidden
      ? []
      : createObservationForDisplay(entry, getObservationDisplayValue(entry, translate), markOf(entry))
  if (config[entry.concept.name ?? '']?.grid)
    return createObservationForDisplay(entry, getGridObservationDisplayValue(entry, translate))
  return linesOf([...liveMembers(entry), ...((entry.unlisted as Entry[] | undefined) ?? [])], config, translate)
}

/** Several answers to one question are saved as so many records, and read as one line. */
function linesOf(entries: readonly Entry[], config: ConceptSetUi, translate?: Translate): ObservationForView[] {
  const questionOf = (entry: Entry) => {
    if (!isAnswer(entry.value)) return entry
    return entry.formFieldPath || (config[entry.concept.name ?? '']?.multiSelect ? entry.concept.name : entry)
  }
  return [...groupBy(entries, questionOf).values()].flatMap(answers => {
    const lines = answers.flatMap(answer => forView(answer, config, translate))
    const [first, ...others] = lines as ObservationDisplayRecord[]
    if (!first || others.length === 0 || answers.length === 1) return lines
    return [{ ...first, value: [first, ...others].map(({ value }) => value).join(', ') }]
  })
}

/**
 * The values of saved observations, or of trees, as a flat list. What is empty or removed is left out. Without `translate`
 * the words between them are English.
 */
export const getObservationsForView = (
  observations: readonly ObservationSource[],
  config: ConceptSetUi = {},
  translate?: Translate,
): ObservationForView[] =>
  linesOf(
    (observations as readonly Entry[]).filter(({ voided }) => !voided),
    config,
    translate,
  )
