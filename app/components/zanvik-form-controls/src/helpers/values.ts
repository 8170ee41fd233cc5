import type { ValueRecord } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { getInterpretation } from './findings'

const identity = (value: unknown): string => {
  if (value === undefined || value === null) return ''
  if (typeof value !== 'object') return String(value)
  return 'uuid' in value ? String(value.uuid) : JSON.stringify(value)
}

/** An answer is the same whatever else is told about it, and a number the same as its text. */
export const isSameValue = (a: unknown, b: unknown): boolean =>
  [a].flat().map(identity).join('\n') === [b].flat().map(identity).join('\n')

/** The record with another value, and what this says about its being abnormal. */
export function withValue(record: ControlRecord, value: unknown): ControlRecord {
  const changed = record.merge({ value: { ...record.value, value: value ?? undefined }, errors: undefined })
  return changed.set('value', { ...changed.value, interpretation: getInterpretation(changed) })
}

/** The record with what the person has changed of it. The other fields stay; a `value` among them is a new one. */
export function withChange(record: ControlRecord, change: ValueRecord): ControlRecord {
  const merged = record.set('value', { ...record.value, ...change })
  return 'value' in change ? withValue(merged.set('edited', true), change.value) : merged
}

/** The records whose value differs from an earlier state of the same tree. */
export function changedValues(before: ControlRecord, after: ControlRecord): ControlRecord[] {
  if (before === after) return []
  const own = isSameValue(before.value.value, after.value.value) ? [] : [after]
  const inside =
    after.children?.flatMap((child, position) => changedValues(before.children?.[position] ?? child, child)) ?? []
  return [...own, ...inside]
}
