import { recordNames } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

/** A kind of person or program attribute, as the forms work with it. */
export interface AttributeType {
  readonly uuid: string
  /** Names the attribute in every form. */
  readonly name: string
  readonly format?: string | null
  readonly answers?: readonly {
    readonly conceptId: string
    readonly description: string
    readonly fullySpecifiedName?: string
  }[]
  readonly [field: string]: unknown
}

/** An attribute as the server takes it. */
export type WrittenAttribute = {
  readonly attributeType: { readonly uuid: string }
  readonly value?: string | null
  readonly hydratedObject?: string
  readonly voided?: true
}

type Values = Readonly<Record<string, unknown>>

const dateFormats: readonly unknown[] = [
  recordNames.patientAttributeDateFieldFormat,
  'org.openmrs.customdatatype.datatype.DateDatatype',
]

const isUnfilled = (value: unknown) =>
  value === '' ||
  value === null ||
  value === undefined ||
  (typeof value === 'object' && 'conceptUuid' in value && !value.conceptUuid)

export class AttributeFormatter {
  /** One entry for each type, in their order. Attributes without a value are written as taken back. */
  getMrsAttributes(form: Values | null | undefined, types: readonly AttributeType[]): WrittenAttribute[] {
    const isEmptyForm = !form || Object.keys(form).length === 0
    return types.map(type => ({
      attributeType: { uuid: type.uuid },
      ...(!isEmptyForm && this.write(type, form[type.name])),
    }))
  }

  private write(type: AttributeType, value: unknown): Partial<WrittenAttribute> {
    if (isUnfilled(value)) return { voided: true }
    if (type.format === 'org.openmrs.Concept') {
      const { conceptUuid } = value as { readonly conceptUuid: string }
      return {
        value: type.answers?.find(({ conceptId }) => conceptId === conceptUuid)?.description ?? null,
        hydratedObject: conceptUuid,
      }
    }
    return {
      value: dateFormats.includes(type.format) ? DateUtil.getDateWithoutTime(value as DateValue) : String(value),
    }
  }
}
