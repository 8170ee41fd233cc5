import type { ControlDefinition, FormObservation, ValueRecord } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import type { Obs, ObsList, Place } from '../helpers/Obs'

/** Stands between one kind of control and the observations behind it. */
export interface Mapper<Item extends Obs | ObsList = Obs | ObsList> {
  /** What stands behind each instance of a control; never empty. */
  getInitialObject(place: Place, control: ControlDefinition): readonly Item[]
  getValue(item: Item): ValueRecord
  /** Where the controls inside an instance look for their observations. */
  getChildren(item: Item): readonly Obs[]
  /** `members` are the observations of the controls inside the instance. */
  getData(record: ControlRecord, item: Item, members: readonly FormObservation[]): readonly FormObservation[]
}
