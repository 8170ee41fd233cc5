import type { DiagnosisRecord, ObservationRecord, TestOrderRecord } from '../records/encounter'
import { sameRecord } from '../util/sameRecord'
import { isOneField, membersOf, standing } from './merge/observationContent'

/** Each lays one entry of a newer save over a list, so that the list keeps what the entry doesn't name. */
type Lay<T> = (entries: readonly T[], newer: T) => readonly T[]

/** The list with `next` in the place of `old`, or at its end when there is no such entry. */
const replaced = <T>(entries: readonly T[], old: T | undefined, ...next: readonly T[]): readonly T[] =>
  old === undefined ? [...entries, ...next] : entries.flatMap(entry => (entry === old ? next : [entry]))

/**
 * An observation is taken back by voiding it, never by leaving it out: so group members that are not named stay, also
 * those of a group that is taken back with what it held on another screen.
 */
export const layObservation: Lay<ObservationRecord> = (entries, newer) => {
  const old = newer.uuid ? entries.find(entry => entry.uuid === newer.uuid) : undefined
  if (!old) return [...entries, newer]
  const groupMembers = membersOf(newer).reduce(layObservation, old.groupMembers ?? [])
  const isLeft = !isOneField(old) && standing(groupMembers).length > 0
  if (newer.voided) return replaced(entries, old, { ...(isLeft ? old : newer), groupMembers })
  // The notes of a consultation come with nothing but the identifier of their concept, and are looked up by its name.
  const concept = newer.concept.name ? newer.concept : old.concept
  return replaced(entries, old, { ...newer, concept, groupMembers })
}

export const answerOf = ({ codedAnswer, freeTextAnswer }: DiagnosisRecord) =>
  codedAnswer?.uuid || freeTextAnswer?.trim().toLowerCase()

/** All that a diagnosis says, the same as posted and as answered. */
export const diagnosisMeaning = (diagnosis: DiagnosisRecord) =>
  JSON.stringify([
    answerOf(diagnosis),
    diagnosis.order,
    diagnosis.certainty,
    diagnosis.comments || '',
    Boolean(diagnosis.diagnosisStatusConcept),
  ])

/** Somebody has read it in its encounter, and says all of it. One that is entered says nothing of an earlier comment. */
const isCorrection = ({ encounterUuid }: DiagnosisRecord) => encounterUuid !== undefined

/**
 * A patient has a diagnosis once in an encounter: entered again, it changes the earlier entry, also the one that the
 * server has. So does an edit of one that another window has taken back and entered anew.
 */
export const layDiagnosis: Lay<DiagnosisRecord> = (entries, newer) => {
  const { existingObs: edited } = newer
  const named = edited ? entries.find(({ existingObs }) => existingObs === edited) : undefined
  if (edited && (newer.voided || (named && !named.voided))) return replaced(entries, named, newer)
  const old = entries.find(entry => !(entry.voided && entry.existingObs) && answerOf(entry) === answerOf(newer))
  if (!old) return replaced(entries, named, newer)
  // Nobody else has heard of it.
  if (newer.voided && !old.existingObs) return replaced(entries, old)
  const { order, certainty, voided, diagnosisStatusConcept = null } = newer
  return replaced(entries, old, {
    ...old,
    order,
    certainty,
    voided,
    diagnosisStatusConcept,
    comments: isCorrection(newer) ? newer.comments : newer.comments || old.comments,
    diagnosisDateTime: null,
  })
}

export const isStanding = (order: TestOrderRecord) =>
  !order.voided && !order.dateStopped && order.action !== 'DISCONTINUE'

export const isStandingOrderOf =
  ({ concept }: TestOrderRecord) =>
  (order: TestOrderRecord) =>
    isStanding(order) && order.concept.uuid === concept.uuid

export const standingOrderOf = (orders: readonly TestOrderRecord[], test: TestOrderRecord) =>
  orders.find(isStandingOrderOf(test))

/** The order that withdraws a test, whether or not the server has it. */
export const withdrawalOf = ({ concept, commentToFulfiller, urgency }: TestOrderRecord): TestOrderRecord => ({
  concept,
  action: 'DISCONTINUE',
  commentToFulfiller,
  urgency,
})

/**
 * A consultation tells the urgency only of tests that its orders tab has shown: one that it doesn't tell stays. The
 * server answers "ROUTINE" for none.
 */
function instructionsOf({ commentToFulfiller, urgency: told }: TestOrderRecord, earlier?: TestOrderRecord) {
  const urgency = told === undefined ? earlier?.urgency : told
  return { commentToFulfiller: commentToFulfiller || null, urgency: (urgency !== 'ROUTINE' && urgency) || null }
}

/** Whether two orders ask for one test in the same way, however the server writes that. */
export const isSameTestOrder = (one: TestOrderRecord, other: TestOrderRecord) =>
  one.concept.uuid === other.concept.uuid && sameRecord(instructionsOf(one), instructionsOf(other))

/** Whether an entry of a save says of its test only what these orders say already. */
export function repeatsStandingTest(orders: readonly TestOrderRecord[], newer: TestOrderRecord): boolean {
  const old = standingOrderOf(orders, newer)
  return old !== undefined && isStanding(newer) && sameRecord(instructionsOf(newer, old), instructionsOf(old))
}

/** The server refuses to change an order that has ended, and the whole encounter with it. */
function changesWhatHasEnded(
  entries: readonly TestOrderRecord[],
  { action, previousOrderUuid: changed }: TestOrderRecord,
): boolean {
  if (action !== 'REVISE' && action !== 'DISCONTINUE') return false
  return !changed || entries.some(({ uuid, previousOrderUuid }) => uuid === changed || previousOrderUuid === changed)
}

/** What takes the place of a standing order when a save names its test again. */
function changedBy(old: TestOrderRecord, newer: TestOrderRecord): readonly TestOrderRecord[] {
  const atServer = old.uuid || old.previousOrderUuid
  if (newer.action === 'DISCONTINUE') return atServer ? [{ ...withdrawalOf(newer), previousOrderUuid: atServer }] : []
  const instructions = instructionsOf(newer, old)
  if (!isStanding(newer) || sameRecord(instructions, instructionsOf(old))) return [old]
  return [
    old.uuid
      ? { concept: old.concept, action: 'REVISE', previousOrderUuid: old.uuid, ...instructions }
      : { ...old, ...instructions },
  ]
}

/**
 * A test stands once in an encounter, as a screen shows it: its revision or withdrawal takes the place of the order at
 * the server.
 * Orders are matched by their test, because a screen that was opened before the server answered still names them as new
 * ones.
 */
export const layTestOrder: Lay<TestOrderRecord> = (entries, newer) => {
  const withdrawn = newer.action === 'DISCONTINUE' ? newer.previousOrderUuid : undefined
  const named = withdrawn && entries.find(order => isStanding(order) && order.uuid === withdrawn)
  const old = named || standingOrderOf(entries, newer)
  if (old) return replaced(entries, old, ...changedBy(old, newer))
  return changesWhatHasEnded(entries, newer) ? entries : [...entries, newer]
}

/** Two people may have ordered a test that a screen shows once. Who withdraws it there wants it not done at all. */
export const withdrawingEach = (stored: readonly TestOrderRecord[], saved: readonly TestOrderRecord[]) =>
  saved.flatMap(newer => {
    const standing = newer.action === 'DISCONTINUE' ? stored.filter(isStandingOrderOf(newer)) : []
    return standing.length < 2 ? [newer] : standing.map(({ uuid }) => ({ ...newer, previousOrderUuid: uuid }))
  })
