import type { ControlDefinition } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { kindOf, takesSeveral } from './kinds'

type Definitions = readonly ControlDefinition[]
type Records = readonly ControlRecord[]

/** All that decides where a value is recorded, and in which form. */
const meaningOf = (control: ControlDefinition): string => {
  const { type, concept, properties } = control
  return JSON.stringify([type, concept?.uuid, kindOf(control), takesSeveral(control), Boolean(properties.addMore)])
}

function redefined(control: ControlDefinition, next: ControlDefinition): ControlDefinition {
  if (meaningOf(control) === meaningOf(next)) return next
  const { location } = next.properties
  return { ...control, label: next.label, properties: { ...control.properties, location } }
}

/**
 * Controls as their author has changed them while the form is open. One that has become another keeps all but its caption
 * and its place until the form is opened anew.
 */
export const redefinedControls = (controls: Definitions, records: Records = []): Definitions =>
  controls.map(next => {
    const instances = records.filter(({ control }) => control?.id === next.id)
    const control = instances[0]?.control ? redefined(instances[0].control, next) : next
    const inside = instances.flatMap(({ children = [] }) => children)
    return control.controls ? { ...control, controls: redefinedControls(control.controls, inside) } : control
  })

/** The same instances with the new definitions. Nobody can fill in what has left the form. */
export const withDefinitions = (records: Records, controls: Definitions = []): Records =>
  records.map(record => {
    const { control: before, children } = record
    const control =
      controls.find(({ id }) => id === before?.id) ??
      (before && { ...before, properties: { ...before.properties, mandatory: false } })
    return record.merge({ control, children: children && withDefinitions(children, control?.controls) })
  })
