import type { DrugOrderRecord } from '../../../records/encounter'
import { dosesOfDay, type VariableDosing } from '../dose'

/** What a drug order says among its instructions. */
export interface Administration extends VariableDosing {
  readonly additionalInstructions?: string
  readonly dose?: string | number
  readonly instructions?: string
}

/** Other programs write plain sentences here: those are notes. */
export function administrationOf(text: string | null | undefined): Administration {
  try {
    const read: unknown = JSON.parse(text || '{}')
    return read && typeof read === 'object' ? read : {}
  } catch {
    return { additionalInstructions: text ?? undefined }
  }
}

/** Whether by both orders the patient takes the same each time: as much, as often, and in the same way. */
export function giveSameDose(one: DrugOrderRecord, other: DrugOrderRecord): boolean {
  const doseOf = ({ dosingInstructions: dosing }: DrugOrderRecord) => {
    const administration = administrationOf(dosing?.administrationInstructions as string | undefined)
    const { dose, doseUnits, frequency, route } = dosing ?? {}
    const said = [dose, doseUnits, frequency, route, administration.dose, ...dosesOfDay(administration)]
    return JSON.stringify(said.map(value => value || null))
  }
  return doseOf(one) === doseOf(other)
}
