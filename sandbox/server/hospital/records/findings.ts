import { randomUUID } from 'node:crypto'
import type { NamedRecord } from '../../../../app/common/records/common'
import type { DiagnosisRecord, EncounterTransaction, ObservationRecord } from '../../../../app/common/records/encounter'
import { InvalidSubmission, Refusal } from '../../http/answers'
import { momentOf, serverDate } from '../dates'
import { conceptByUuid, conceptsCoded } from '../dictionary'
import type { Habits } from '../habits'
import { type Circumstances, conceptInEncounter, valueInEncounter } from './observationRecord'

interface Limits {
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
  readonly lowCritical?: number | null
  readonly hiCritical?: number | null
  readonly lowAbsolute?: number | null
  readonly hiAbsolute?: number | null
  readonly allowDecimal?: boolean
}

const isBlank = (value: unknown) => typeof value === 'string' && value !== '' && !value.trim()

/** Of observations at any depth, whatever else is said of them. */
export function refuseBlankTexts(observations: readonly ObservationRecord[] = []): void {
  for (const { groupMembers, value } of observations) {
    if (isBlank(value)) throw new Refusal(500, 'A text must not be blank')
    refuseBlankTexts(groupMembers ?? [])
  }
}

/** What the database takes of a concept that it knows: numbers within the limits, and answers that are concepts. */
function refuseImpossible({ concept: { uuid }, value, voided }: ObservationRecord): void {
  const concept = conceptByUuid(uuid)
  if (!concept || voided || value === null || value === undefined || value === '') return
  const { lowAbsolute, hiAbsolute, allowDecimal } = concept as Limits
  const number = Number(value)
  const isImpossible = {
    Numeric: () =>
      Number.isNaN(number) ||
      number < (lowAbsolute ?? number) ||
      number > (hiAbsolute ?? number) ||
      (allowDecimal === false && !Number.isInteger(number)),
    Coded: () => !conceptByUuid(typeof value === 'object' ? String((value as NamedRecord).uuid) : String(value)),
    Date: () => !momentOf(value),
    Datetime: () => !momentOf(value),
  }[(concept.datatype as NamedRecord).name ?? '']
  if (isImpossible?.()) throw new InvalidSubmission(`${concept.name.name} can't be ${JSON.stringify(value)}`, 'value')
}

/** An observation as a save leaves it, under the identifier that it came with. Marks that it doesn't name it takes away. */
function written(
  known: ObservationRecord | undefined,
  entry: ObservationRecord,
  about: Circumstances,
  habits: Habits,
): ObservationRecord {
  refuseImpossible(entry)
  const groupMembers = layObservations(known?.groupMembers ?? [], entry.groupMembers ?? [], about, habits)
  if (!withoutVoided(groupMembers).length && (entry.value ?? '') === '')
    throw new InvalidSubmission('An observation needs a value or members')
  return {
    ...known,
    ...entry,
    comment: entry.comment ?? null,
    interpretation: entry.interpretation ?? null,
    status: entry.status ?? 'FINAL',
    uuid: entry.uuid || randomUUID(),
    concept: conceptInEncounter(entry.concept.uuid) ?? entry.concept,
    value: valueInEncounter(entry.value) ?? null,
    voided: false,
    groupMembers,
    observationDateTime: entry.observationDateTime ?? known?.observationDateTime ?? about.encounterDateTime,
    ...about,
  }
}

const recordedIn = ({ value, comment, interpretation, status, ...entry }: ObservationRecord) =>
  JSON.stringify([
    entry.groupMembers?.length ? null : ((value as { uuid?: string } | null)?.uuid ?? String(value ?? '')),
    comment || null,
    interpretation || null,
    status || 'FINAL',
    Number(momentOf(entry.observationDateTime)),
  ])

/** Where a number lies, whatever was sent with it. */
function rated(observation: ObservationRecord, { ratesNumbers }: Habits): ObservationRecord {
  const concept = conceptByUuid(observation.concept.uuid)
  const { value } = observation
  if (!ratesNumbers || (concept?.datatype as NamedRecord | undefined)?.name !== 'Numeric' || !value) return observation
  const { lowNormal, hiNormal, lowCritical, hiCritical } = concept as Limits
  const number = Number(value)
  const ratings = {
    CRITICALLY_HIGH: number > (hiCritical ?? number),
    CRITICALLY_LOW: number < (lowCritical ?? number),
    HIGH: number > (hiNormal ?? number),
    LOW: number < (lowNormal ?? number),
    NORMAL: true,
  }
  return { ...observation, interpretation: Object.entries(ratings).find(([, applies]) => applies)?.[0] }
}

/** As it lies in the database, whatever was sent and answered. */
const inDatabase = (observation: ObservationRecord): ObservationRecord => ({
  ...observation,
  observationDateTime: serverDate(momentOf(observation.observationDateTime) ?? 0),
})

const voided = (observation: ObservationRecord): ObservationRecord => ({
  ...observation,
  voided: true,
  groupMembers: observation.groupMembers?.map(voided),
})

/** What is new in a group keeps the identifier that it was sent with; only what was there before gets another one. */
const copyOf = (observation: ObservationRecord, known: ObservationRecord): ObservationRecord => ({
  ...observation,
  uuid: randomUUID(),
  groupMembers: withoutVoided(observation.groupMembers ?? []).map(member => {
    const before = known.groupMembers?.find(({ uuid }) => uuid === member.uuid)
    return before ? copyOf(member, before) : member
  }),
})

/**
 * The observations of an encounter after a save: unnamed ones stay, new ones get an identifier if they bring none.
 * Nothing is changed in place. An observation with another value, comment or time is voided, and a copy
 * under a new identifier takes its place, for a group with copies of its members. One that is sent as it was keeps its
 * author. A voided one stays as it is, whatever a save says of it.
 */
export function layObservations(
  stored: readonly ObservationRecord[],
  sent: readonly ObservationRecord[],
  about: Circumstances,
  habits: Habits,
): ObservationRecord[] {
  const kept = [...stored]
  for (const entry of sent) {
    const at = entry.uuid ? kept.findIndex(({ uuid }) => uuid === entry.uuid) : -1
    const known = kept[at]
    if (!known && !entry.voided) kept.push(rated(written(undefined, entry, about, habits), habits))
    if (!known || known.voided) continue
    const next = entry.voided ? voided(known) : written(known, entry, about, habits)
    const isEdited = recordedIn(next) !== recordedIn(inDatabase(known))
    const copy = { ...copyOf(next, known), status: 'AMENDED' }
    kept[at] = isEdited ? rated(copy, habits) : { ...known, voided: next.voided, groupMembers: next.groupMembers }
    if (isEdited) kept.push(voided(known))
  }
  return kept
}

export const withoutVoided = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  observations
    .filter(({ voided }) => !voided)
    .map(entry => ({ ...entry, groupMembers: withoutVoided(entry.groupMembers ?? []) }))

/**
 * The diagnoses of an encounter after a save. One without an observation of its own is new, however often it was sent
 * before.
 */
export function layDiagnoses(
  stored: readonly DiagnosisRecord[],
  sent: readonly DiagnosisRecord[],
  about: Circumstances,
  habits: Habits,
): DiagnosisRecord[] {
  const kept = new Map(stored.map(entry => [entry.existingObs, entry]))
  for (const entry of sent) {
    const known = kept.get(entry.existingObs)
    if (entry.voided && !known) continue
    const hasOtherComment = !entry.voided && (known?.comments || null) !== (entry.comments || null)
    const isCopied = known && hasOtherComment && habits.copiesCommentedDiagnoses
    if (isCopied) kept.set(known.existingObs, { ...known, voided: true })
    const existingObs = (isCopied ? null : entry.existingObs) ?? randomUUID()
    const coded = entry.codedAnswer?.uuid ? (conceptInEncounter(entry.codedAnswer.uuid) ?? entry.codedAnswer) : null
    const diagnosisDateTime = known?.diagnosisDateTime ?? about.encounterDateTime
    kept.set(existingObs, {
      ...known,
      ...entry,
      ...about,
      existingObs,
      codedAnswer: coded,
      diagnosisDateTime,
      revised: false,
      voided: Boolean(entry.voided),
    })
  }
  return [...kept.values()]
}

type Disposition = EncounterTransaction['disposition']

export const withoutVoidedNotes = (disposition: Disposition): Disposition =>
  disposition && { ...disposition, additionalObs: withoutVoided(disposition.additionalObs ?? []) }

const conceptOf = ({ concept }: ObservationRecord) => concept.uuid

/** A note is known by its concept alone, and gets its identifier here. */
function layNotes(
  stored: readonly ObservationRecord[],
  sent: readonly ObservationRecord[],
  about: Circumstances,
  habits: Habits,
): ObservationRecord[] {
  return sent.reduce<ObservationRecord[]>(
    (notes, entry) => {
      const known = notes.find(note => !note.voided && conceptOf(note) === conceptOf(entry))
      const { uuid: _, ...unnamed } = entry
      return layObservations(notes, [known ? { ...entry, uuid: known.uuid } : unnamed], about, habits)
    },
    [...stored],
  )
}

/** Where the patient goes next, as the latest save has it. */
export function layDisposition(
  stored: Disposition,
  sent: Disposition,
  about: Circumstances,
  habits: Habits,
): Disposition {
  const before = stored?.voided ? null : stored
  if (!sent) return before ?? null
  if (!conceptsCoded(String(sent.code)).length) throw new Refusal(500, `There is no disposition ${sent.code}`)
  const { existingObs = before?.existingObs ?? randomUUID(), additionalObs = [] } = sent
  const lay = habits.takesDispositionsByConcept ? layNotes : layObservations
  const notes = lay(
    (before?.additionalObs ?? []) as ObservationRecord[],
    additionalObs as ObservationRecord[],
    about,
    habits,
  )
  // Without one that stands there is nothing to cancel.
  const isCancelled = Boolean(sent.voided) && (Boolean(before) || !habits.takesDispositionsByConcept)
  return {
    ...before,
    ...sent,
    ...about,
    existingObs,
    dispositionDateTime: about.encounterDateTime,
    additionalObs: notes,
    voided: isCancelled,
  }
}
