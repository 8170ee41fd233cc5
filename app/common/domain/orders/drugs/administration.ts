import type { DrugOrderRecord } from '../../../records/encounter'
import { dosesOfDay, type VariableDosing } from '../dose'

/** What a drug order says among its instructions. */
export interface Administration extends VariableDosing {
  readonly additionalInstructions?: string
  readonly dose?: string | number
  readonly instructions?: string
  /** The order ends because somebody has stopped the drug, not by itself. */
  readonly stopped?: boolean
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

type Instructed = Pick<DrugOrderRecord, 'dosingInstructions'>

const instructionsOf = ({ dosingInstructions: dosing }: Instructed) =>
  administrationOf(dosing?.administrationInstructions as string | undefined)

/**
 * Whether an order says itself that somebody has stopped its drug. A server that hears of an order and its stop at once, or
 * of a stop for a later day, gets only the order, as it ends by then.
 */
export const endsByStop = (order: Instructed): boolean => Boolean(instructionsOf(order).stopped)

/** The order as it says so, and why. */
export function withStop(order: DrugOrderRecord, { orderReasonConcept, orderReasonText }: DrugOrderRecord) {
  const administrationInstructions = JSON.stringify({ ...instructionsOf(order), stopped: true })
  const dosingInstructions = { ...order.dosingInstructions, administrationInstructions }
  return { ...order, orderReasonConcept, orderReasonText, dosingInstructions }
}

/** How the drug is to be taken, in words. Whether it was stopped is no part of that. */
export function saidInWords(order: DrugOrderRecord): string {
  const { stopped: _, ...said } = instructionsOf(order)
  return JSON.stringify(said)
}

/** Whether by both orders the patient takes the same each time: as much, as often, and in the same way. */
export function giveSameDose(one: DrugOrderRecord, other: DrugOrderRecord): boolean {
  const doseOf = (order: DrugOrderRecord) => {
    const administration = instructionsOf(order)
    const { dose, doseUnits, frequency, route } = order.dosingInstructions ?? {}
    const said = [dose, doseUnits, frequency, route, administration.dose, ...dosesOfDay(administration)]
    return JSON.stringify(said.map(value => value || null))
  }
  return doseOf(one) === doseOf(other)
}
