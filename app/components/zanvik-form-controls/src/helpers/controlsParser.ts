import type { ControlDefinition } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { instanceNumber } from './formNamespace'

/** Controls by their row or column, in the order of its number. */
export function getGroupedControls(controls: readonly ControlDefinition[], property: 'row' | 'column'): ControlDefinition[][] {
  const groups = new Map<number, ControlDefinition[]>()
  for (const control of controls) {
    const place = Number(control.properties.location[property])
    groups.set(place, [...(groups.get(place) ?? []), control])
  }
  return [...groups].sort(([a], [b]) => a - b).map(([, group]) => group)
}

/** An instance with the buttons that it offers: the last one adds, all but the first can be removed. */
export interface Instance {
  readonly record: ControlRecord
  readonly showAddMore: boolean
  readonly showRemove: boolean
}

/** What is to be shown of each control, by its id. */
export function getInstances(records: Iterable<ControlRecord>): ReadonlyMap<string, readonly Instance[]> {
  const byControl = new Map<string, ControlRecord[]>()
  for (const record of records) {
    const id = String(record.control?.id)
    if (record.active) byControl.set(id, [...(byControl.get(id) ?? []), record])
  }
  return new Map([...byControl].map(([id, instances]) => [id, withButtons(instances)]))
}

function withButtons(instances: ControlRecord[]): Instance[] {
  const ordered = instances.sort((a, b) => instanceNumber(a.formFieldPath) - instanceNumber(b.formFieldPath))
  return ordered.map((record, position) => {
    const repeats = record.showAddMore && Boolean(record.control?.properties.addMore)
    return { record, showAddMore: repeats && position === ordered.length - 1, showRemove: repeats && position > 0 }
  })
}
