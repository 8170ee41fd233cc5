/*
 * Spreads saved observations over the instances of a section or table, and passes them through
 * unchanged when they are collected again. A control that neither repeats nor stands below one
 * that does gets a single instance with all of them.
 */
import type { ControlDefinition } from '../contracts'
import {
  createFormNamespaceAndPath,
  getKeyPrefixForControl,
  isAnyAncestorOrControlHasAddMore,
} from '../helpers/formNamespace'
import { groupBy } from '../helpers/groupBy'
import type { Obs, ObsList, Place } from '../helpers/Obs'
import type { Mapper } from './Mapper'

/** The observations of each repeated instance, by its path. */
function byInstance(
  { form, observations, parentFormFieldPath }: Place,
  control: ControlDefinition,
): ReadonlyMap<string, readonly Obs[]> {
  const prefix = getKeyPrefixForControl(form, control.id, parentFormFieldPath)
  // The dash keeps control 1 from claiming the paths of control 12.
  const inside = observations.filter(({ formFieldPath }) => formFieldPath.startsWith(`${prefix}-`))
  // With the prefix F/2 the path F/2-1/3-0 leaves -1/3-0, whose first part makes the key F/2-1.
  return groupBy(inside, ({ formFieldPath }) => prefix + formFieldPath.slice(prefix.length).split('/')[0])
}

/** Sections and tables save nothing of their own: they hand the observations on to the controls inside. */
export const SectionMapper: Mapper<ObsList> = {
  getInitialObject(place, control) {
    const { form, observations, parentFormFieldPath } = place
    const first = { ...createFormNamespaceAndPath(form, control.id, parentFormFieldPath), inactive: false }
    if (!isAnyAncestorOrControlHasAddMore(control, parentFormFieldPath)) return [{ ...first, obsList: observations }]
    const instances = byInstance(place, control)
    // With nothing saved there is still one empty instance to fill in.
    if (!instances.size) return [{ ...first, obsList: [] }]
    return [...instances].map(([formFieldPath, obsList]) => ({
      formFieldPath,
      inactive: obsList.every(({ inactive }) => inactive),
      obsList,
    }))
  },
  getValue: () => ({}),
  getChildren: ({ obsList }) => obsList,
  getData: (_record, _item, members) => members,
}
