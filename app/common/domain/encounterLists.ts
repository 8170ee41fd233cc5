import type { DiagnosisRecord, DrugOrderRecord, ObservationRecord, TestOrderRecord } from '../records/encounter'
import { sameRecord } from '../util/sameRecord'

/** Each lays one entry of a newer save over a list, so that the list keeps what the entry doesn't name. */
type Lay<T> = (entries: readonly T[], newer: T) => readonly T[]

const replaced = <T>(entries: readonly T[], old: T | undefined, next: T): readonly T[] =>
  old === undefined ? [...entries, next] : entries.map(entry => (entry === old ? next : entry))

/** An observation is taken back by voiding it, never by leaving it out: so group members that are not named stay. */
export const layObservation: Lay<ObservationRecord> = (entries, newer) => {
  const old = newer.uuid ? entries.find(entry => entry.uuid === newer.uuid) : undefined
  if (!old?.groupMembers?.length || newer.voided) return replaced(entries, old, newer)
  const groupMembers = (newer.groupMembers ?? []).reduce(layObservation, old.groupMembers)
  return replaced(entries, old, { ...newer, groupMembers })
}

export const layDrugOrder: Lay<DrugOrderRecord> = (entries, newer) => {
  const old = entries.find(entry => (newer.uuid ? entry.uuid === newer.uuid : sameRecord(entry, newer)))
  return replaced(entries, old, newer)
}

const answerOf = ({ codedAnswer, freeTextAnswer }: DiagnosisRecord) => codedAnswer?.uuid || freeTextAnswer?.trim().toLowerCase()

/** A patient has a diagnosis once in an encounter: entered again, it changes the earlier entry, also the one that the server has. */
export const layDiagnosis: Lay<DiagnosisRecord> = (entries, newer) => {
  const edited = newer.existingObs ? entries.find(entry => entry.existingObs === newer.existingObs) : undefined
  if (edited || newer.existingObs) return replaced(entries, edited, newer)
  const old = entries.find(entry => !entry.voided && answerOf(entry) === answerOf(newer))
  return replaced(entries, old, old ? { ...newer, existingObs: old.existingObs ?? null, comments: newer.comments || old.comments } : newer)
}

export const isStanding = (order: TestOrderRecord) => !order.voided && !order.dateStopped && order.action !== 'DISCONTINUE'

export const standingOrderOf = (orders: readonly TestOrderRecord[], { concept }: TestOrderRecord) =>
  orders.find(order => isStanding(order) && order.concept.uuid === concept.uuid)

const noteOf = ({ commentToFulfiller, urgency }: TestOrderRecord) => ({ commentToFulfiller: commentToFulfiller || null, urgency: urgency || null })

const changes = ({ action }: TestOrderRecord) => action === 'REVISE' || action === 'DISCONTINUE'

/** The server refuses to stop an order twice, and the whole encounter with it. */
const hasEnded = (entries: readonly TestOrderRecord[], { action, previousOrderUuid }: TestOrderRecord) =>
  action === 'DISCONTINUE' && entries.some(({ uuid }) => uuid && uuid === previousOrderUuid)

/**
 * A test stands once in an encounter, as a screen shows it: its revision or withdrawal takes the place of the order at the server.
 * A screen that was opened before the server answered still names the order as a new one.
 */
export const layTestOrder: Lay<TestOrderRecord> = (entries, newer) => {
  const old = standingOrderOf(entries, newer)
  if (!old) return hasEnded(entries, newer) ? entries : replaced(entries, undefined, newer)
  if (!changes(newer) && sameRecord(noteOf(old), noteOf(newer))) return entries
  if (!old.uuid) return replaced(entries, old, changes(newer) ? newer : { ...old, ...noteOf(newer) })
  return replaced(entries, old, { ...newer, action: changes(newer) ? newer.action : 'REVISE', previousOrderUuid: old.uuid })
}

/** What is left of an unsent order that was withdrawn: nothing, or the end of the order at the server that it was to replace. */
export function withdrawn(order: TestOrderRecord): readonly TestOrderRecord[] {
  return order.previousOrderUuid ? [{ ...order, action: 'DISCONTINUE' }] : []
}
