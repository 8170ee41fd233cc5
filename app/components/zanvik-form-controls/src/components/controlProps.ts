import type { Collapse, ControlDefinition, Told } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'

/**
 * What the layout hands to the component of a control instance. Nothing in it changes while the instance and what it
 * holds stay the same.
 */
export interface ControlProps {
  readonly metadata: ControlDefinition
  /** The instance: its `key`, `value` and `hidden`, and the `children` of a container. */
  readonly record: ControlRecord
  /** False when the instance or a container around it is disabled. */
  readonly enabled: boolean
  /** The error mark is to be seen. */
  readonly hasErrors: boolean
  readonly hasWarnings: boolean
  /** This instance offers to add another one, or to remove itself; `AddMore` draws both. */
  readonly showAddMore: boolean
  readonly showRemove: boolean
  readonly collapse?: Collapse
}

/** What an observation control hands to the component of its datatype, and a complex one on to that of its handler. */
export interface ValueControlProps {
  readonly metadata: ControlDefinition
  /** The instance that holds the value. */
  readonly record: ControlRecord
  readonly value: unknown
  readonly enabled: boolean
  readonly hasErrors: boolean
  readonly hasWarnings: boolean
  /**
   * Called for what the person did, never on being shown. Findings, interpretation and scripts follow by themselves.
   */
  readonly onChange: (value: unknown, told?: Told) => void
}
