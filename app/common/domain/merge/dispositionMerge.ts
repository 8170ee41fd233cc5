import type { DispositionRecord, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { generateUuid } from '../../util/uuid'
import { standing } from './observationContent'

/**
 * A disposition has one note. A screen that was opened before the server answered names it as a new one, which the
 * server would keep beside the first, or by an identifier that the server has replaced. A first note gets an
 * identifier, so that a post which the browser repeats stores it once.
 */
export function withKnownNotes(
  { isSent: _, ...newer }: DispositionRecord,
  old: DispositionRecord | null | undefined,
): DispositionRecord {
  const additionalObs = newer.additionalObs?.map(note => {
    const known = old?.additionalObs?.filter(({ concept }) => concept.uuid === note.concept.uuid)
    return { ...note, uuid: (known?.find(({ voided }) => !voided) ?? known?.[0])?.uuid || generateUuid() }
  })
  return additionalObs ? { ...newer, additionalObs } : newer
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
  if (!posted || posted.voided || !disposition) return answer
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
