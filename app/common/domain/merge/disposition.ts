import type { DispositionRecord, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { generateUuid } from '../../util/uuid'
import { standing } from './observations/observationContent'

/**
 * A disposition has one note, and another text is another note, which takes the earlier one back: the server takes no
 * notice of a text for a note that a colleague has corrected. The identifier is given here, so that a post which the
 * browser repeats stores the note once.
 */
export function withKnownNotes(
  { isSent: _, ...newer }: DispositionRecord,
  old: DispositionRecord | null | undefined,
): DispositionRecord {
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
 * A disposition takes the place of the one that a colleague has chosen meanwhile, but the server keeps her note beside
 * the new one. Answers the encounter with that note taken back, as a change that is still to be sent, or as it is.
 */
export function withoutOthersNotes(
  answer: EncounterTransaction,
  { disposition: posted }: Pick<EncounterTransaction, 'disposition'>,
) {
  const { disposition } = answer
  if (!posted || !disposition) return answer
  // A server without a disposition that stands takes a cancelled one for a new one.
  if (posted.voided)
    return disposition.voided ? answer : { ...answer, disposition: { ...disposition, voided: true, isSent: false } }
  const own = standing(posted.additionalObs)
  const isOwn = ({ uuid, value }: ObservationRecord) => own.some(note => note.uuid === uuid || note.value === value)
  // A server that has changed the text of the own note must not cost it.
  const isKnown = own.length === 0 || disposition.additionalObs?.some(isOwn)
  const isOthers = (note: ObservationRecord) =>
    !note.voided && note.concept.name === recordNames.dispositionNoteConcept && !isOwn(note)
  if (!isKnown || !disposition.additionalObs?.some(isOthers)) return answer
  const additionalObs = disposition.additionalObs.map(note => (isOthers(note) ? { ...note, voided: true } : note))
  return { ...answer, disposition: { ...disposition, additionalObs, isSent: false } }
}

/** A disposition that a device only carries along would take the place of the one that a colleague has chosen since. */
export const withSentDisposition = (read: EncounterTransaction): EncounterTransaction =>
  read.disposition ? { ...read, disposition: { isSent: true, ...read.disposition } } : read
