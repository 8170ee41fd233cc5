import type { ControlDefinition, FormObservation } from '../contracts'
import { brotherPrefix, createFormNamespaceAndPath, type FormName, getKeyPrefixForControl } from './formNamespace'
import { groupBy } from './groupBy'

/** A saved observation reduced to what forms know of it, or the empty one of a control that has none. */
export interface Obs extends FormObservation {
  readonly formFieldPath: string
  readonly groupMembers?: readonly Obs[]
}

/** What stands behind a control that one observation cannot hold: sections, tables, several choices. */
export interface ObsList {
  readonly formFieldPath: string
  readonly inactive: boolean
  readonly obsList: readonly Obs[]
  /** What a new observation of the control starts from. */
  readonly obs?: Obs
}

/** Where controls look for their saved observations. */
export interface Place {
  readonly form: FormName
  readonly observations: readonly Obs[]
  /** The instance that paths start with; empty outside of repeated sections and groups. */
  readonly parentFormFieldPath: string
}

const FIELDS = [
  'concept',
  'uuid',
  'value',
  'observationDateTime',
  'voided',
  'inactive',
  'comment',
  'formNamespace',
  'interpretation',
] as const

/** Everything else that the host knows of an observation stays with the host. */
export function parseObs(observation: FormObservation): Obs {
  const known = Object.fromEntries(
    FIELDS.filter(field => observation[field] !== undefined).map(field => [field, observation[field]]),
  )
  const members = observation.groupMembers && { groupMembers: observation.groupMembers.map(parseObs) }
  return { ...known, ...members, formFieldPath: observation.formFieldPath ?? '' }
}

/** The note to save beside a value. The server keeps one that is left out, so a saved one that was cleared is null. */
export const noteFor = ({ comment: saved }: FormObservation, comment: string | undefined) =>
  comment ?? (saved === undefined ? undefined : null)

export const obsFromMetadata = ({ form, parentFormFieldPath }: Place, control: ControlDefinition): Obs => ({
  concept: control.concept,
  ...createFormNamespaceAndPath(form, control.id, parentFormFieldPath),
  voided: false,
})

/** Every control of a form looks through the same list, so it is put in order once. */
const byPlace = new WeakMap<readonly Obs[], ReadonlyMap<string, readonly Obs[]>>()

/** What was saved of all instances of a control at a place. */
export function savedObs(
  { form, observations, parentFormFieldPath }: Place,
  control: ControlDefinition,
): readonly Obs[] {
  const places = byPlace.get(observations) ?? groupBy(observations, ({ formFieldPath }) => brotherPrefix(formFieldPath))
  byPlace.set(observations, places)
  return places.get(getKeyPrefixForControl(form, control.id, parentFormFieldPath)) ?? []
}

/** One observation for each saved instance of a control, or a new one. */
export function createObsFromControl(place: Place, control: ControlDefinition): readonly Obs[] {
  const saved = savedObs(place, control)
  return saved.length ? saved : [obsFromMetadata(place, control)]
}
