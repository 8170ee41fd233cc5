import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { daysIn, units } from '../dictionary/medicines'

/**
 * The server looks units up by name, and takes a number only with one that it knows. A stop says nothing new of them. For
 * a duration that has no unit newer versions take any concept, and refuse the order or its stop.
 */
export function refuseUnknownUnits({ action, duration, durationUnits, dosingInstructions }: DrugOrderRecord): void {
  const { dose, doseUnits, quantity, quantityUnits } = dosingInstructions ?? {}
  const counted: [field: string, value: unknown, unit: unknown, known: readonly string[]][] = [
    ['doseUnits', dose, doseUnits, units.dose],
    ['quantityUnits', quantity, quantityUnits, [...units.dispensing, ...units.dose]],
    ['durationUnits', duration, durationUnits, Object.keys(daysIn)],
  ]
  const wrong = counted.find(([, value, unit, known]) => value != null && !known.includes(String(unit)))
  if (wrong && action !== 'DISCONTINUE') throw new Refusal(500, `[DrugOrder.error.${wrong[0]}]`)
  if (!durationUnits) throw new Refusal(500, '[DrugOrder.error.durationUnitsNotMappedToSnomedCtDurationCode]')
}

/** @param takenOut Units and routes that the hospital no longer has. */
export function refuseTakenOut({ action, durationUnits, dosingInstructions }: DrugOrderRecord, takenOut: Set<string>) {
  const { doseUnits, quantityUnits, route } = dosingInstructions ?? {}
  const named = { doseUnits, quantityUnits, durationUnits, route }
  const [field] = Object.entries(named).find(([, name]) => takenOut.has(String(name))) ?? []
  if (field && action !== 'DISCONTINUE') throw new Refusal(500, `[DrugOrder.error.${field}NotAmongAllowedConcepts]`)
}
