import type { ControlDefinition, FormError, ValueRecord } from '../contracts'
import type { Obs, ObsList } from './Obs'

/** A list is the same when it holds the same things. */
const isSame = (one: unknown, other: unknown): boolean =>
  one === other ||
  (Array.isArray(one) &&
    Array.isArray(other) &&
    one.length === other.length &&
    one.every((item, position) => item === other[position]))

type Fields = Omit<ControlRecord, 'set' | 'merge'>

/**
 * One instance of a control, or the root of a form. A change makes a new record; branches without one stay the same
 * objects. Its fields are plain ones, since every key and every lookup of a script reads those of the whole form.
 */
export class ControlRecord {
  /** None on the root. */
  readonly control: ControlDefinition | undefined = undefined
  readonly formFieldPath: string = ''
  /** Names this instance in its form. It is the path, unless another one has that: two devices may have saved at it. */
  readonly key: string = ''
  /** Only on the root and on controls that hold others. */
  readonly children: readonly ControlRecord[] | undefined = undefined
  readonly value: ValueRecord = {}
  /** False once the instance was removed; it stays to report what has to be voided. */
  readonly active: boolean = true
  readonly voided: boolean = false
  readonly enabled: boolean = true
  readonly hidden: boolean = false
  /** Other instances may be added beside this one. */
  readonly showAddMore: boolean = false
  /** It came after the form was built. */
  readonly added: boolean = false
  /** The person has given it a value, or taken it away, since the form was opened. */
  readonly edited: boolean = false
  /** A name that is typed, and can't be chosen yet: the list is on its way. */
  readonly awaited: string = ''
  /** What a control that is not the library's own has found in the value. */
  readonly errors: readonly FormError[] | undefined = undefined
  /** The saved observations behind it, or an empty one. */
  readonly dataSource: Obs | ObsList | undefined = undefined

  constructor(fields: Partial<Fields> = {}) {
    Object.assign(this, fields)
  }

  set<Name extends keyof Fields>(name: Name, value: Fields[Name]): ControlRecord {
    return this.merge({ [name]: value })
  }

  merge(changes: Partial<Fields>): ControlRecord {
    const changesNothing = Object.entries(changes).every(([name, value]) => isSame(this[name as keyof Fields], value))
    return changesNothing ? this : new ControlRecord({ ...this, ...changes })
  }
}
