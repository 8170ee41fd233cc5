import type { ObservationRecord } from '../../../records/encounter'
import { everyObservation, isOneField, membersOf, type Observations, placeOf, standing } from './observationContent'

/** A save that does so must know what the server has: see `sparingOthers`. */
export const takesBack = (observations: Observations = []) =>
  everyObservation(observations).some(({ voided }) => voided)

/** What stands in a group at the server, and a save of that group doesn't name. */
function othersIn(group: ObservationRecord | undefined, { groupMembers = [] }: ObservationRecord) {
  return standing(group?.groupMembers).filter(({ uuid }) => !groupMembers.some(member => member.uuid === uuid))
}

/**
 * A save without what it would take back of others: the server voids a group with all that it holds, also with what
 * somebody has entered there since the screen was opened.
 */
export function sparingOthers(observations: Observations, atServer: Observations = []): ObservationRecord[] {
  const present = new Map(everyObservation(atServer).map(each => [each.uuid, each]))
  const spared = (observation: ObservationRecord): ObservationRecord => {
    const others = othersIn(present.get(observation.uuid), observation)
    if (isOneField(observation)) {
      const places = observation.groupMembers?.map(placeOf)
      const isCorrected = others.some(each => places?.includes(placeOf(each)))
      return observation.voided && isCorrected ? { uuid: observation.uuid, concept: observation.concept } : observation
    }
    const groupMembers = membersOf(observation).map(spared)
    // What another window has cleared stands on this screen alone, and the server refuses a group that holds nothing.
    const isLeft = others.length > 0 || standing(groupMembers).some(({ uuid }) => !present.get(uuid)?.voided)
    const group = { ...observation, voided: (observation.voided || groupMembers.length > 0) && !isLeft, groupMembers }
    return { ...group, groupMembers: membersOf(group) }
  }
  return observations.map(spared)
}
