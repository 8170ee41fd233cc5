import { getGridObservationDisplayValue, getObservationsForView } from './observationsForView'
import { treeOf } from './observationTree'

/** Saved observations as a form edits them, and as a summary shows them. A form alone needs no more than `treeOf`. */
export class ObservationMapper {
  map = treeOf
  getObservationsForView = getObservationsForView
  getGridObservationDisplayValue = getGridObservationDisplayValue
}
