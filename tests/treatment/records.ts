/*
 * Turns a patient's drug orders on the sandbox server into short lines that tests can compare with
 * plain text. The orders are read anew from the patient's encounters on each call, and an order
 * counts as new when its uuid wasn't there at the start.
 */
import type { DrugOrderRecord } from '../../app/common/records/encounter'
import type { SandboxServer } from '../../sandbox/server'

export const nameOf = ({ concept, drug, drugNonCoded }: DrugOrderRecord) =>
  drugNonCoded || drug?.name || (concept as { name: string }).name

export function told(order: DrugOrderRecord): string {
  const { action, dateStopped, duration, durationUnits, voided } = order
  // Must come before the parsing below: without `administrationInstructions`, `JSON.parse` would
  // get the text "undefined" and throw.
  if (action === 'DISCONTINUE') return `DISCONTINUE ${nameOf(order)}`
  const { administrationInstructions, dose, doseUnits, frequency } = order.dosingInstructions ?? {}
  const { morningDose, afternoonDose, eveningDose } = JSON.parse(String(administrationInstructions))
  // Without a frequency the three daily doses stand in, as in `1-0-1 Tablet(s)`.
  const dosing = frequency
    ? [dose, doseUnits, frequency]
    : [`${morningDose}-${afternoonDose}-${eveningDose}`, doseUnits]
  const time = duration ? ['for', duration, durationUnits] : []
  return [action, `${nameOf(order)}:`, ...dosing, ...time, dateStopped && '(ended)', voided && '(voided)']
    .filter(Boolean)
    .join(' ')
}

export const ordersAt = ({ hospital }: SandboxServer, patientUuid: string): DrugOrderRecord[] =>
  hospital.encounters.of(patientUuid).flatMap(({ drugOrders = [] }) => drugOrders)

/** Answers a function that lists, in a few words each, the drug orders which the server has got since. */
export function newDrugOrders(server: SandboxServer, patientUuid: string): () => string[] {
  // Taken once and never added to, so each later call lists everything since this moment.
  const known = new Set(ordersAt(server, patientUuid).map(({ uuid }) => uuid))
  return () =>
    ordersAt(server, patientUuid)
      .filter(({ uuid }) => !known.has(uuid))
      .map(told)
      .sort()
}
