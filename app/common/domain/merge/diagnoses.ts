import type { DiagnosisRecord, ObservationFates } from '../../records/encounter'
import { without } from '../../util/sameRecord'
import { type Lay, replaced } from './lay'
import { lastUuid } from './observations/observationFates'

/*
 * What becomes of a diagnosis, from the save to the server's answer. The server keeps it as an observation, `existingObs`.
 * Until then it is known by its answer alone.
 */

type Diagnoses = readonly DiagnosisRecord[]

const answerOf = ({ codedAnswer, freeTextAnswer }: DiagnosisRecord) =>
  codedAnswer?.uuid || freeTextAnswer?.trim().toLowerCase()

/** Whether two stand for one diagnosis, where one of them may be entered or read before the server had it. */
export const isSameDiagnosis = (one: DiagnosisRecord) => (other: DiagnosisRecord) =>
  one.existingObs ? other.existingObs === one.existingObs : !other.voided && answerOf(other) === answerOf(one)

/** All that a diagnosis says, the same as posted and as answered. */
const meaningOf = (diagnosis: DiagnosisRecord) =>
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

/**
 * The server makes one whose comment is edited anew, and voids the old one, which a screen that is open goes on naming.
 * Adds to the `known` fates what stands for those that were there `before`. One that was taken back has no successor: the
 * same entered anew is another one.
 */
export function withDiagnosisFates(
  known: ObservationFates = {},
  before: Diagnoses = [],
  atServer: Diagnoses = [],
): ObservationFates {
  const standing = new Set(atServer.flatMap(({ existingObs, voided }) => (existingObs && !voided ? [existingObs] : [])))
  const named = new Set(before.map(({ existingObs }) => existingObs))
  const made = atServer.filter(({ existingObs, voided }) => !voided && !named.has(existingObs))
  // An answer may be older than the last one: what stands again has no successor, or the two would name each other.
  const fates = Object.fromEntries(Object.entries(known).filter(([uuid]) => !standing.has(uuid)))
  for (const old of before) {
    if (!old.existingObs || old.voided || standing.has(old.existingObs)) continue
    const copies = made.filter(each => answerOf(each) === answerOf(old))
    const successor = (copies.find(each => meaningOf(each) === meaningOf(old)) ?? copies[0])?.existingObs
    if (successor) fates[old.existingObs] = { successor }
  }
  return fates
}

/** The diagnoses of a save under the identifiers that they have now. */
export const underPresentNames = (saved: Diagnoses, fates: ObservationFates = {}): Diagnoses =>
  saved.map(each => (each.existingObs ? { ...each, existingObs: lastUuid(each.existingObs, fates) } : each))

/** Those of a save as changes of what the server has by now, for a screen that was opened `before` that. */
export function diagnosesToPost(saved: Diagnoses, before: Diagnoses = [], atServer: Diagnoses = []): Diagnoses {
  const present = underPresentNames(saved, withDiagnosisFates({}, before, atServer))
  return without(present.reduce(layDiagnosis, atServer), atServer)
}

/** An edited diagnosis keeps the server's observation but has no date. */
export const isUnsentDiagnosis = ({ existingObs, diagnosisDateTime }: DiagnosisRecord) =>
  !existingObs || !diagnosisDateTime

/**
 * The diagnoses as the server has them, with what was saved since they were `posted`: as an edit of the one that it has
 * made of the earlier state. What a colleague has entered under the same name is another one.
 */
export function diagnosesSince(posted: Diagnoses, current: Diagnoses, atServer: Diagnoses, fates: ObservationFates) {
  const isSame = (one: DiagnosisRecord) => (other: DiagnosisRecord) => answerOf(one) === answerOf(other)
  const made = posted.filter(({ existingObs }) => !existingObs)
  const standing = current.filter(({ voided }) => !voided)
  const removed = made.filter(old => !standing.some(isSame(old))).map(old => ({ ...old, voided: true }))
  const since = underPresentNames([...removed, ...without(current, posted)], fates).map(each => {
    const earlier = each.existingObs ? undefined : made.find(isSame(each))
    const meaning = earlier && meaningOf(earlier)
    const answered = atServer.find(other => !other.voided && meaningOf(other) === meaning)
    return answered ? { ...each, existingObs: answered.existingObs } : each
  })
  const edits = since.filter(({ existingObs }) => existingObs)
  return [
    ...edits.reduce(layDiagnosis, atServer),
    ...since.filter(({ existingObs, voided }) => !existingObs && !voided),
  ]
}

/**
 * Those of a `posted` encounter that the server probably has, although its answer was lost. One that is voided may have been
 * deleted before that post, and entered again in it. A colleague may have ruled one out since.
 */
export function arrivedDiagnoses(posted?: Diagnoses, known: Diagnoses = [], atServer: Diagnoses = []) {
  const isNew = ({ existingObs, voided }: DiagnosisRecord) =>
    !voided && !known.some(each => each.existingObs === existingObs)
  const meanings = atServer
    .filter(isNew)
    .flatMap(each => [meaningOf(each), meaningOf({ ...each, diagnosisStatusConcept: null })])
  const isMadeAnew = ({ existingObs, voided }: DiagnosisRecord) =>
    !existingObs || !(voided || atServer.some(each => !each.voided && each.existingObs === existingObs))
  return posted?.filter(each => isMadeAnew(each) && meanings.includes(meaningOf(each)))
}

/**
 * Those that a post which the browser has sent twice has made for the second time. One with another comment is made anew,
 * too, in the place of the one that was edited.
 */
export function repeatedDiagnoses(posted: Diagnoses = [], atServer: Diagnoses = []) {
  const standing = atServer.filter(({ voided }) => !voided)
  return posted
    .filter(({ existingObs, voided }) => !voided && !standing.some(each => each.existingObs === existingObs))
    .map(meaningOf)
    .flatMap(meaning => standing.filter(each => meaningOf(each) === meaning).slice(1))
}
