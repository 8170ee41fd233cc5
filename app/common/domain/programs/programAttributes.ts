import type { ProgramAttributeRecord } from '../../records/program'
import { calendarDay, calendarDayText } from '../../util/dates/calendarDay'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { attributeFormats, type ChosenConcept, isDateFormat } from '../registration/attributeFormatter'
import { type AttributeTypeRecord, answerOf, type ServerAnswer } from '../registration/attributeTypeMapper'

/** By the name of the attribute type, as the entry widget edits it. */
export type AttributeValues = Record<string, unknown>

/** A voided attribute hides nothing, and shows nowhere. */
export const liveAttribute = (attributes: readonly ProgramAttributeRecord[], type: AttributeTypeRecord) =>
  attributes.find(({ attributeType, voided }) => !voided && attributeType.uuid === type.uuid)

const conceptOf = (value: unknown) => (value instanceof Object ? (value as ServerAnswer) : undefined)

/** For a place, a provider and the like the server gives a record. */
const textOf = (value: unknown) => String(conceptOf(value)?.display ?? value ?? '')

/** Without a `conceptUuid` a save would take the attribute back. */
function chosenConcept({ answers }: AttributeTypeRecord, value: unknown): ChosenConcept {
  const text = textOf(value)
  const named = answers.find(({ description, fullySpecifiedName }) => [description, fullySpecifiedName].includes(text))
  return { conceptUuid: conceptOf(value)?.uuid ?? named?.conceptId ?? text, value: text }
}

function editedForm(type: AttributeTypeRecord, value: unknown): unknown {
  const { format } = type
  if (format === attributeFormats.concept) return chosenConcept(type, value)
  if (format === attributeFormats.conceptUuid) return conceptOf(value)?.uuid ?? value
  return isDateFormat(format) ? calendarDay(value) : value
}

/** A type without a value has no key. */
export function getProgramAttributesMap(
  attributes: readonly ProgramAttributeRecord[],
  types: readonly AttributeTypeRecord[],
): AttributeValues {
  const entries = types.flatMap(type => {
    const saved = liveAttribute(attributes, type)
    return saved ? [[type.name, editedForm(type, saved.value)]] : []
  })
  return Object.fromEntries(entries)
}

/** The text of a value of the map, in the row of an enrolment. */
export function getValueForAttributeType(values: AttributeValues, type: AttributeTypeRecord): string {
  const value = values[type.name]
  if (type.format === attributeFormats.conceptUuid)
    return type.answers.find(({ conceptId }) => conceptId === value)?.description ?? ''
  if (type.format === attributeFormats.concept) return textOf((value as ChosenConcept | undefined)?.value)
  return textOf(isDateFormat(type.format) ? DateUtil.formatDateWithoutTime(value as DateValue) : value)
}

/** The text of a saved attribute on the dashboard. */
export function getAttributeValue({ attributeType: { format }, value }: ProgramAttributeRecord): string {
  if (format === attributeFormats.programDate) return DateUtil.formatDateWithoutTime(calendarDayText(value)) ?? ''
  const concept = format === attributeFormats.conceptUuid && conceptOf(value)
  return concept ? answerOf(concept).description : textOf(value)
}

/** For an editor: a saved answer that is no longer on offer stays among the choices, by its name. */
export function withSavedAnswer(
  type: AttributeTypeRecord,
  attributes: readonly ProgramAttributeRecord[],
): AttributeTypeRecord {
  const saved = type.format === attributeFormats.conceptUuid && conceptOf(liveAttribute(attributes, type)?.value)
  if (!saved || type.answers.some(({ conceptId }) => conceptId === saved.uuid)) return type
  return { ...type, answers: [...type.answers, answerOf(saved)] }
}
