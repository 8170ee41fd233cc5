import type { ControlDefinition } from '../contracts'
import { withoutLeftovers } from './kinds'
import { withLimits } from './limits'

const NO_FLAGS = {}

/** Fields that a definition may name as the type of a control, with the flags that ask for the same field. */
const fields: Readonly<Record<string, object>> = {
  text: NO_FLAGS,
  numeric: NO_FLAGS,
  date: NO_FLAGS,
  datetime: NO_FLAGS,
  coded: NO_FLAGS,
  boolean: NO_FLAGS,
  complex: NO_FLAGS,
  imageurlhandler: NO_FLAGS,
  videourlhandler: NO_FLAGS,
  locationobshandler: NO_FLAGS,
  providerobshandler: NO_FLAGS,
  button: NO_FLAGS,
  radio: NO_FLAGS,
  freetextautocomplete: NO_FLAGS,
  autocomplete: { autoComplete: true },
  dropdown: { dropDown: true },
}

/**
 * A control whose type names its field is an observation like the others, with a caption, findings and notes. What is
 * entered follows its concept in any case.
 */
export function asObservation(control: ControlDefinition): ControlDefinition {
  const { type, properties, controls } = control
  const flags = fields[type.toLowerCase()]
  if (flags)
    return withoutLeftovers({ ...withLimits(control), type: 'obsControl', properties: { ...flags, ...properties } })
  if (type === 'obsControl') return withoutLeftovers(withLimits(control))
  return controls ? { ...control, controls: controls.map(asObservation) } : control
}
