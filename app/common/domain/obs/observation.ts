import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

/** How the implementation wants a concept shown. */
export interface ConceptDisplay {
  readonly multiSelect?: boolean
  readonly grid?: boolean
  readonly displayMonthAndYear?: boolean
  readonly [setting: string]: unknown
}

type Answer = { readonly shortName?: string; readonly name?: unknown } | null | undefined

export const yesOrNo = (value: unknown) => (value === true ? 'OBS_BOOLEAN_YES_KEY' : 'OBS_BOOLEAN_NO_KEY')

/** The name of a coded answer, whose `name` may be a text or a record that holds it; any other value as it is. */
export function answerText(value: unknown): unknown {
  const { shortName, name } = (value as Answer) ?? {}
  const record = name as { readonly name?: unknown; readonly display?: unknown } | null | undefined
  return shortName || (typeof name === 'object' ? record?.name || record?.display : name) || value
}

/** A saved observation as the displays show it. */
export class Observation implements ObservationRecord {
  declare readonly uuid?: string
  declare readonly concept: ObservationRecord['concept']
  declare readonly value?: unknown
  declare readonly type?: unknown
  declare readonly duration?: number | null
  declare groupMembers?: readonly DisplayEntry[]
  readonly [field: string]: unknown

  constructor(
    record: ObservationRecord,
    readonly conceptConfig: ConceptDisplay = {},
  ) {
    Object.assign(this, record, { conceptConfig })
  }

  isFormElement(): boolean {
    return this.groupMembers?.length === 0
  }

  isImageConcept(): boolean {
    return this.concept.conceptClass === recordNames.imageClassName
  }

  isVideoConcept(): boolean {
    return this.concept.conceptClass === recordNames.videoClassName
  }

  hasPDFAsValue(): boolean {
    return typeof this.value === 'string' && this.value.indexOf('.pdf') > 0
  }

  /** Three of the texts are translation keys. */
  getDisplayValue(): unknown {
    const value = this.value as DateValue
    if (this.unknown === true && (value ?? '') === '') return 'OBS_UNKNOWN_TRANSLATE_KEY'
    if (this.isOf('Boolean')) return yesOrNo(value)
    if (this.isOf('Datetime')) return DateUtil.formatDateWithTime(value) ?? ''
    const month = this.conceptConfig.displayMonthAndYear && DateUtil.getDateInMonthsAndYears(value)
    if (month) return month
    if (this.isOf('Date')) return DateUtil.formatDateWithoutTime(value) ?? ''
    const text = answerText(value)
    return this.duration ? `${text ?? ''} ${this.getDurationDisplayValue()}` : text
  }

  getDurationDisplayValue(): string {
    const { value, unitName } = DateUtil.convertToUnits(this.duration)
    return `since ${value} ${unitName}`
  }

  private isOf(type: string): boolean {
    return this.type === type || this.concept.dataType === type
  }
}

/** What stands in a list of displayed observations. */
export interface DisplayEntry extends ObservationRecord {
  isFormElement(): boolean
  getDisplayValue(): unknown
}
