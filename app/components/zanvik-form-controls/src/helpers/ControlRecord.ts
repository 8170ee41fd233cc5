import { type List, Record } from 'immutable'
import type { ControlDefinition, ValueRecord } from '../contracts'
import type { Obs, ObsList } from './Obs'

interface Fields {
  /** None on the root. */
  control: ControlDefinition | undefined
  formFieldPath: string
  /** Names this instance in its form. It is the path, unless another one has that: two devices may have saved at it. */
  key: string
  /** Only on the root and on controls that hold others. */
  children: List<ControlRecord> | undefined
  value: ValueRecord
  /** False once the instance was removed; it stays to report what has to be voided. */
  active: boolean
  voided: boolean
  enabled: boolean
  hidden: boolean
  /** Other instances may be added beside this one. */
  showAddMore: boolean
  /** It came after the form was built. */
  added: boolean
  /** The person has given it a value, or taken it away, since the form was opened. */
  edited: boolean
  /** The saved observations behind it, or an empty one. */
  dataSource: Obs | ObsList | undefined
}

/**
 * One instance of a control, or the root of a form. A change makes a new record; branches without one stay the same
 * objects.
 */
export class ControlRecord extends Record<Fields>({
  control: undefined,
  formFieldPath: '',
  key: '',
  children: undefined,
  value: {},
  active: true,
  voided: false,
  enabled: true,
  hidden: false,
  showAddMore: false,
  added: false,
  edited: false,
  dataSource: undefined,
}) {}
