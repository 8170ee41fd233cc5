import type { ControlRecord } from '../ControlRecord'
import { liveRecords, update, updateBrothers } from '../ControlRecordTreeMgr'
import { isHalfTyped } from '../findings'
import { type PlainRecord, recordFor, toPlain, withValuesOf } from './scriptRecords'
import { readValue, writeValue } from './scriptValues'

/** Null for a lookup that found nothing. */
type Handle = number | null

export interface Surroundings {
  readonly patient: unknown
  /** Shows the person a text. */
  readonly alert: (text: string) => void
  /** Scripts show, hide, enable and disable, but whatever they write stays as it is. */
  readonly keepsValues?: boolean
}

/**
 * One run of a form's script. Lookups see the form as it was when the run started; writes make the tree that it leaves.
 */
export class FormContext {
  private readonly start: ControlRecord
  private readonly records: readonly ControlRecord[]
  private readonly found: ControlRecord[] = []

  constructor(
    public tree: ControlRecord,
    private readonly surroundings: Surroundings,
  ) {
    this.start = tree
    this.records = liveRecords(tree)
  }

  /** What the script can call. A handle is the position of the record that a lookup found. */
  readonly bridge = {
    get: (name: string, index: number) => this.point(this.records.filter(record => nameOf(record) === name)[index]),
    getById: (id: unknown) =>
      this.point(this.records.find(({ control }) => Number.parseInt(control?.id ?? '', 10) === id)),
    getPatient: () => this.surroundings.patient,
    getValue: (handle: Handle) => this.read(handle, readValue),
    getEnabled: (handle: Handle) => this.read(handle, ({ enabled }) => enabled),
    getHidden: (handle: Handle) => this.read(handle, ({ hidden }) => hidden),
    setValue: (handle: Handle, value: unknown) => {
      if (this.surroundings.keepsValues) return
      const note = this.read(handle, record => record.value.comment)
      this.write(handle, record => withNote(writeValue(record, value), note))
    },
    setEnabled: (handle: Handle, enabled: boolean) =>
      this.write(handle, record => withFlags(record, enabled, record.hidden)),
    setHidden: (handle: Handle, hidden: boolean) =>
      this.write(handle, record => withFlags(record, record.enabled, hidden)),
    getRecords: () => toPlain(this.tree),
    getRootRecord: () => toPlain(this.start),
    getCurrentRecord: (handle: Handle) => this.read(handle, toPlain),
    alert: (text: string) => this.surroundings.alert(text),
    set: (plain: PlainRecord | null) => this.point(recordFor(this.tree, plain)),
    update: (plain: PlainRecord) => {
      const target = recordFor(this.tree, plain)
      if (!target) return undefined
      const { enabled = target.enabled, hidden = target.hidden } = plain
      const valued = this.surroundings.keepsValues ? target : withValuesOf(target, plain)
      const written = withFlags(valued, Boolean(enabled), Boolean(hidden))
      this.tree = update(this.tree, target.key, () => written)
      return this.point(written)
    },
  }

  private point(record: ControlRecord | undefined): Handle | undefined {
    return record && this.found.push(record) - 1
  }

  private read<T>(handle: Handle, read: (record: ControlRecord) => T): T | undefined {
    const record = this.found[handle ?? -1]
    return record && read(record)
  }

  /** Reaches every instance of the control at that place. From then on the handle reads what was written. */
  private write(handle: Handle, change: (record: ControlRecord) => ControlRecord): void {
    const target = this.found[handle ?? -1]
    if (handle === null || !target) return
    this.tree = updateBrothers(this.tree, target.formFieldPath, record => {
      const written = change(record)
      if (written.key === target.key) this.found[handle] = written
      return written
    })
  }
}

/** What scripts find a control by. */
export const nameOf = ({ control }: ControlRecord): string | undefined =>
  control?.concept?.name || control?.value || control?.label?.value

/** The note goes with the value to the other instances, but takes the place of none that somebody wrote there. */
const withNote = (record: ControlRecord, comment: string | undefined): ControlRecord =>
  comment && !record.value.comment ? record.set('value', { ...record.value, comment }) : record

/** Both flags reach everything inside a record. What is half typed goes where nobody could complete it. */
function withFlags(record: ControlRecord, enabled: boolean, hidden: boolean): ControlRecord {
  const value = (hidden || !enabled) && isHalfTyped(record) ? {} : record.value
  const children = record.children?.map(child => withFlags(child, enabled, hidden))
  return record.merge({ enabled, hidden, value, children })
}
