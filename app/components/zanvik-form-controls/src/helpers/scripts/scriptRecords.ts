import type { ValueRecord } from '../../contracts'
import { answersIn } from '../answers'
import type { ControlRecord } from '../ControlRecord'
import { liveRecords } from '../ControlRecordTreeMgr'
import { takesSeveral } from '../kinds'
import { storeValue } from './scriptValues'

/** A record as scripts get it, and hand it back. What comes back may lack anything. */
export interface PlainRecord {
  readonly formFieldPath?: string
  readonly key?: string
  readonly control?: object
  readonly value?: ValueRecord | null
  readonly enabled?: boolean
  readonly hidden?: boolean
  readonly active?: boolean
  readonly voided?: boolean
  readonly children?: readonly PlainRecord[]
}

export function toPlain(record: ControlRecord): PlainRecord {
  const { formFieldPath, key, value, enabled, hidden, active, voided } = record
  // The definitions inside it come with the children.
  const control = record.control && { ...record.control, controls: undefined }
  const children = record.children?.map(toPlain)
  return { formFieldPath, key, control, value, enabled, hidden, active, voided, children }
}

/** The record of the tree at the path of a plain one. */
export function recordFor(tree: ControlRecord, plain: PlainRecord | null | undefined): ControlRecord | undefined {
  const atPath = liveRecords(tree).filter(({ formFieldPath }) => formFieldPath === plain?.formFieldPath)
  return atPath.find(({ key }) => key === plain?.key) ?? atPath[0]
}

/** The record with the values and notes that a script has put into its copy, at any depth. */
export function withValuesOf(record: ControlRecord, { value, children }: PlainRecord): ControlRecord {
  if (record.children) {
    const inside = (child: ControlRecord) => {
      const plain = children?.find(({ key }) => key === child.key)
      return plain && !child.voided ? withValuesOf(child, plain) : child
    }
    return record.set('children', record.children.map(inside))
  }
  if (value === undefined) return record
  const stored = storeValue(
    record,
    record.control && takesSeveral(record.control) ? answersIn(value?.value) : value?.value,
  )
  const isReinterpreted = (value?.interpretation ?? null) !== (record.value.interpretation ?? null)
  const interpretation = isReinterpreted ? value?.interpretation : stored.value.interpretation
  return stored.set('value', { ...stored.value, comment: value?.comment, interpretation })
}
