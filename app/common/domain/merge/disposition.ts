import type { DispositionRecord, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { sameRecord } from '../../util/sameRecord'
import { generateUuid } from '../../util/uuid'
import { standing } from './observations/observationContent'

/*
 * What becomes of the disposition, from the save to the server's answer. An encounter has one, with one note. A device knows
 * by `isSent` whether the server has it.
 */

type Disposition = EncounterTransaction['disposition']

/**
 * A newer save takes the place of the `old` disposition. Another text is another note, which takes the earlier one back: the
 * server takes no notice of a text for a note that a colleague has corrected. The identifier is given here, so that a post
 * which the browser repeats stores the note once.
 */
export function layDisposition(old: Disposition, { isSent: _, ...newer }: DispositionRecord): DispositionRecord {
  const { additionalObs: entered, voided } = newer
  if (!entered) return newer
  const known = old?.additionalObs?.filter(({ concept }) => entered.some(note => note.concept.uuid === concept.uuid))
  const notes = (voided ? [] : standing(entered)).map(note => {
    const same = standing(known).find(
      ({ concept, value }) => concept.uuid === note.concept.uuid && value === note.value,
    )
    return { ...note, uuid: same?.uuid || generateUuid() }
  })
  const earlier = known?.filter(({ uuid }) => !notes.some(note => note.uuid === uuid)) ?? []
  return { ...newer, additionalObs: [...earlier.map(note => ({ ...note, voided: true })), ...notes] }
}

/**
 * A disposition that was read at the server, and is only carried along from then on: sent back, it would take the place of the
 * one that a colleague has chosen since.
 */
export const withSentDisposition = (read: EncounterTransaction): EncounterTransaction =>
  read.disposition ? { ...read, disposition: { isSent: true, ...read.disposition } } : read

/** What a post has to say of it. */
export const unsentDisposition = (disposition: DispositionRecord): Disposition =>
  disposition.isSent ? null : { ...disposition, isSent: undefined }

/** The disposition as the server has it, or what was saved since it was `posted`. */
export const dispositionSince = (posted: Disposition, current: Disposition, atServer: Disposition): Disposition =>
  current && !current.isSent && !sameRecord(current, posted) ? layDisposition(atServer, current) : atServer

/**
 * The answer to a post with the disposition as it was posted: where the server has made something else of it, as a change that
 * is still to be sent.
 * - A cancelled disposition doesn't stand. A server that has none to cancel takes it for a new one.
 * - One that was chosen has its own note alone. The server keeps that of the disposition which it replaces beside it.
 */
export function withPostedDisposition(
  answer: EncounterTransaction,
  { disposition: posted }: Pick<EncounterTransaction, 'disposition'>,
): EncounterTransaction {
  const { disposition } = answer
  if (!posted || !disposition) return answer
  const unsent = (change: Partial<DispositionRecord>) => ({
    ...answer,
    disposition: { ...disposition, ...change, isSent: false },
  })
  if (posted.voided) return disposition.voided ? answer : unsent({ voided: true })
  const { additionalObs: notes = [] } = disposition
  const own = standing(posted.additionalObs)
  const isOwn = ({ uuid, value }: ObservationRecord) => own.some(note => note.uuid === uuid || note.value === value)
  const isOthers = (note: ObservationRecord) =>
    !note.voided && note.concept.name === recordNames.dispositionNoteConcept && !isOwn(note)
  // If the server has changed the text of the own note, nobody knows which is a colleague's.
  const isKnown = own.length === 0 || notes.some(isOwn)
  return isKnown && notes.some(isOthers)
    ? unsent({ additionalObs: notes.map(note => (isOthers(note) ? { ...note, voided: true } : note)) })
    : answer
}

/**
 * That of a post whose answer was lost, if the server seems to have it. `hasOthers` tells whether it has other things of that
 * post. Without them, and while it has no disposition, or still the note that the post took back, the post has not arrived.
 */
export function arrivedDisposition(posted: Disposition, atServer: Disposition, hasOthers: boolean): Disposition {
  const notes = standing(atServer?.additionalObs).map(({ uuid }) => uuid)
  const isOld = posted?.additionalObs?.some(({ uuid, voided }) => voided && notes.includes(uuid))
  return atServer && !isOld && hasOthers ? posted : undefined
}

/**
 * What another try has to say of it, when the server may have that of an earlier one: what the screen no longer says is taken
 * back, and so is its note.
 */
export function dispositionOfNextTry(
  chosen: Disposition,
  earlier: readonly Disposition[],
  atServer: Disposition,
): Disposition {
  const own = earlier.filter(each => each && each.code === atServer?.code)
  if (!atServer || own.length === 0) return chosen
  if (!chosen) return { ...atServer, voided: true }
  if (chosen.additionalObs?.length || !own.some(each => each?.additionalObs?.length)) return chosen
  return { ...chosen, additionalObs: atServer.additionalObs?.map(note => ({ ...note, voided: true })) }
}
