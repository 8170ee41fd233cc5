import type { ObservationRecord } from '../../../records/encounter'
import { type Lay, replaced } from '../lay'
import { holdsNothing, isOneField, membersOf, standing } from './observationContent'

/**
 * An observation is taken back by voiding it, never by leaving it out: so group members that are not named stay, also
 * those of a group that is taken back with what it held on another screen.
 */
export const layObservation: Lay<ObservationRecord> = (entries, newer) => {
  const old = newer.uuid ? entries.find(entry => entry.uuid === newer.uuid) : undefined
  if (!old) return holdsNothing(newer) && !newer.voided ? entries : [...entries, newer]
  const groupMembers = membersOf(newer).reduce(layObservation, old.groupMembers ?? [])
  const isLeft = !isOneField(old) && standing(groupMembers).length > 0
  if (newer.voided) return replaced(entries, old, { ...(isLeft ? old : newer), groupMembers })
  // The notes of a consultation come with nothing but the identifier of their concept, and are looked up by its name.
  const concept = newer.concept.name ? newer.concept : old.concept
  // Two windows may each clear a part of a group. The server refuses one that holds nothing.
  const isEmptied = groupMembers.length > 0 && holdsNothing({ ...newer, groupMembers })
  return replaced(entries, old, { ...newer, concept, groupMembers, ...(isEmptied && { voided: true }) })
}
