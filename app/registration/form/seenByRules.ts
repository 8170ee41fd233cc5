import type { Age } from '../../common/domain/patient/age'
import type { ChosenConcept } from '../../common/domain/registration/attributeFormatter'
import type { PatientForm } from '../../common/domain/registration/patient'
import { snapshotOf } from '../../common/domain/registration/snapshot'

function asStored(value: unknown): unknown {
  const { conceptUuid, value: answer } = (value ?? {}) as ChosenConcept
  return answer && typeof answer === 'object' ? { conceptUuid, value: answer.description } : value
}

/**
 * What the implementation's rules see of the form: an age with all its parts, whichever of them was typed, and an answer
 * that has just been chosen as it is once it is stored.
 */
export function seenByRules(patient: PatientForm, ages: Pick<Age, 'fromBirthDate'>): Readonly<Record<string, unknown>> {
  const { age, birthdate } = patient
  const { years, months, days } = birthdate ? ages.fromBirthDate(birthdate) : { ...age }
  const fields = Object.entries({ ...snapshotOf(patient), age: { years, months, days } })
  return Object.fromEntries(fields.map(([name, value]) => [name, asStored(value)]))
}
