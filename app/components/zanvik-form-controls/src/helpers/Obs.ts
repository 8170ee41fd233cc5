import type { FormObservation } from '../contracts'

/** A saved observation reduced to what forms know of it, or the empty one of a control that has none. */
export interface Obs extends FormObservation {
  readonly formFieldPath: string
}

/** What stands behind a control that one observation cannot hold: sections, tables, several choices. */
export interface ObsList {
  readonly formFieldPath: string
  readonly inactive: boolean
  readonly obsList: readonly Obs[]
  /** What a new observation of the control starts from. */
  readonly obs?: Obs
}
