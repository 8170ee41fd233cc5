import type { Translation } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { isPdf } from '../../util/isPdf'
import { sinceText, writtenValue } from './writtenValue'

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
    return isPdf(this.value)
  }

  /** Three of the texts are translation keys. */
  getDisplayValue(translate?: Translation['translate']): unknown {
    if (this.unknown === true && (this.value ?? '') === '') return 'OBS_UNKNOWN_TRANSLATE_KEY'
    if (this.type === 'Boolean' || this.concept.dataType === 'Boolean') return yesOrNo(this.value)
    const text = answerText(writtenValue(this, this.conceptConfig.displayMonthAndYear))
    return this.duration ? `${text ?? ''} ${this.getDurationDisplayValue(translate)}` : text
  }

  getDurationDisplayValue(translate?: Translation['translate']): string {
    return sinceText(this.duration, translate)
  }
}

/** What stands in a list of displayed observations. */
export interface DisplayEntry extends ObservationRecord {
  isFormElement(): boolean
  /** Without the language's words it is in English. */
  getDisplayValue(translate?: Translation['translate']): unknown
}
