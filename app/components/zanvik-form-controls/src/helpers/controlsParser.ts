import type { ControlDefinition } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { instanceNumber } from './formNamespace'
import { groupBy } from './groupBy'

/** Controls by their row or column, in the order of its number. */
export function getGroupedControls(
  controls: readonly ControlDefinition[],
  property: 'row' | 'column',
): ControlDefinition[][] {
  const groups = groupBy(controls, ({ properties }) => Number(properties.location[property]))
  return [...groups].sort(([a], [b]) => a - b).map(([, group]) => group)
}

/** An instance with the buttons that it offers. */
export interface Instance {
  readonly record: ControlRecord
  readonly showAddMore: boolean
  readonly showRemove: boolean
}

/** The instances of one control in the order of their numbers: the last one adds, all but the first can be removed. */
export function setupAddRemoveButtonsForAddMore(records: readonly ControlRecord[]): Instance[] {
  const shown = records
    .filter(({ active }) => active)
    .sort((a, b) => instanceNumber(a.formFieldPath) - instanceNumber(b.formFieldPath))
  return shown.map((record, position) => ({
    record,
    showAddMore: record.showAddMore && position === shown.length - 1,
    showRemove: record.showAddMore && position > 0,
  }))
}
