import { recordNames } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { withoutBlanks } from '../../util/text/text'

/** The server's names for what an attribute holds. Of each pair the first is for persons, the second for programs. */
export const attributeFormats = {
  text: 'java.lang.String',
  freeText: 'org.openmrs.customdatatype.datatype.FreeTextDatatype',
  concept: 'org.openmrs.Concept',
  conceptUuid: 'org.zanvik.module.zanvikcore.customdatatype.datatype.CodedConceptDatatype',
  boolean: 'java.lang.Boolean',
  programBoolean: 'org.openmrs.customdatatype.datatype.BooleanDatatype',
  date: recordNames.patientAttributeDateFieldFormat,
  programDate: 'org.openmrs.customdatatype.datatype.DateDatatype',
  integer: 'java.lang.Integer',
  decimal: 'java.lang.Float',
  patternedText: 'org.openmrs.customdatatype.datatype.RegexValidatedTextDatatype',
} as const

export interface AttributeAnswer {
  readonly conceptId: string
  readonly description: string
  readonly fullySpecifiedName?: string
}

/** A kind of person or program attribute, as far as saving needs it. */
export interface AttributeType {
  readonly uuid: string
  /** Names the attribute in every form. */
  readonly name: string
  readonly format?: string | null
  readonly answers?: readonly AttributeAnswer[]
  readonly [field: string]: unknown
}

/** What a form holds for the format `concept`: `value` is the saved answer's text, or the answer just chosen. */
export interface ChosenConcept {
  readonly conceptUuid?: string | null
  readonly value?: string | AttributeAnswer | null
}

/** An attribute as the server takes it. */
export type WrittenAttribute = {
  readonly attributeType: { readonly uuid: string }
  readonly uuid?: string
  readonly value?: string | null
  readonly hydratedObject?: string
  readonly voided?: true
}

interface SavedAttribute {
  readonly uuid?: string
  readonly attributeType: { readonly uuid: string }
  readonly voided?: boolean
}

type Values = Readonly<Record<string, unknown>>

export const isDateFormat = (format: unknown): boolean =>
  format === attributeFormats.date || format === attributeFormats.programDate

/** A saved answer that is no longer on offer keeps the text that it was saved with. */
function writeConcept(type: AttributeType, { conceptUuid, value }: ChosenConcept): Partial<WrittenAttribute> {
  if (!conceptUuid) return { voided: true }
  const answer = type.answers?.find(({ conceptId }) => conceptId === conceptUuid)
  return { value: answer?.description ?? (typeof value === 'string' ? value : null), hydratedObject: conceptUuid }
}

function write(type: AttributeType, entered: unknown): Partial<WrittenAttribute> {
  const value = withoutBlanks(entered)
  if (value === '' || value === null || value === undefined) return { voided: true }
  if (type.format === attributeFormats.concept) return writeConcept(type, value)
  if (isDateFormat(type.format)) return { value: DateUtil.getDateWithoutTime(value as DateValue) }
  // For a place, a provider and the like the server gives a record, and takes its `uuid`.
  return { value: String((value as { readonly uuid?: string }).uuid ?? value) }
}

export class AttributeFormatter {
  /** One entry for each type, in their order. Attributes without a value are written as taken back. */
  getMrsAttributes(form: Values | null | undefined, types: readonly AttributeType[]): WrittenAttribute[] {
    const isEmptyForm = !form || Object.keys(form).length === 0
    return types.map(type => ({
      attributeType: { uuid: type.uuid },
      ...(!isEmptyForm && write(type, form[type.name])),
    }))
  }

  /** The entries that say something, each naming the saved attribute that it changes or takes back. */
  getMrsAttributesForUpdate(
    form: Values | null | undefined,
    types: readonly AttributeType[],
    saved: readonly SavedAttribute[] | null | undefined,
  ): WrittenAttribute[] {
    const entries = this.getMrsAttributes(form, types).map(entry => {
      const before = saved?.find(
        ({ attributeType, voided }) => !voided && attributeType.uuid === entry.attributeType.uuid,
      )
      return before ? { ...entry, uuid: before.uuid } : entry
    })
    return this.removeUnfilledAttributes(entries)
  }

  removeUnfilledAttributes(entries: readonly WrittenAttribute[]): WrittenAttribute[] {
    return entries.filter(({ value, uuid }) => value || uuid)
  }
}
