import type { PatientForm } from '../../common/domain/registration/patient'
import { snapshotOf } from '../../common/domain/registration/snapshot'

const isSame = (one: unknown, other: unknown) => JSON.stringify(one ?? '') === JSON.stringify(other ?? '')

/** Lays over `target` those members of `form` that are no longer what they were when it was opened. */
function layOver(target: object, form: object, entered: object, opened: object): void {
  const before = new Map(Object.entries(opened))
  const changed = Object.entries(entered).filter(([name, value]) => !isSame(value, before.get(name)))
  const members = new Map(Object.entries(form))
  Object.assign(target, Object.fromEntries(changed.map(([name]) => [name, members.get(name)])))
}

/**
 * A synchronisation or another window may have changed the patient since the form was opened, and a save must not undo
 * that. So it takes a form of the record as it is stored now, with what the clerk has changed. An address is one thing:
 * the village of one and the district of another would be nowhere.
 */
export function editsOver(latest: PatientForm, form: PatientForm, opened: ReturnType<typeof snapshotOf>): PatientForm {
  const { extraIdentifiers, ...entered } = snapshotOf(form)
  layOver(latest, form, entered, opened)
  const numbers = [...latest.extraIdentifiers]
  layOver(numbers, form.extraIdentifiers, extraIdentifiers as object, opened.extraIdentifiers as object)
  latest.extraIdentifiers = numbers
  return latest
}
