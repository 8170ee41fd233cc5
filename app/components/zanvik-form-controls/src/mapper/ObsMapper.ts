import { isComplexMediaConcept, isDeleted } from '../helpers/media/media'
import { createObsFromControl, noteFor, type Obs } from '../helpers/Obs'
import type { Mapper } from './Mapper'

/** 0 and false are values; blanks alone are none. */
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() || undefined : (value ?? undefined))

/** One observation for one instance. One that holds nothing goes out to be voided, if it was ever saved. */
export const ObsMapper: Mapper<Obs> = {
  getInitialObject: createObsFromControl,
  getValue: ({ value, comment, interpretation }) => ({ value, comment: comment ?? undefined, interpretation }),
  getChildren: () => [],
  getData({ control, formFieldPath, value: { value, comment, interpretation }, active, voided }, obs) {
    if (!control?.concept) return []
    const kept = voided ? undefined : trimmed(value)
    const isVoided = kept === undefined || (isComplexMediaConcept(control.concept) && isDeleted(kept))
    if (isVoided && !obs.uuid) return []
    const fields = { formFieldPath, value: kept, comment: noteFor(obs, comment), interpretation }
    return [{ ...obs, ...fields, voided: isVoided, inactive: !active }]
  },
}
