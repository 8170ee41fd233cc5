import {
  everyObservation,
  isOneField,
  type Observations,
} from '../../common/domain/merge/observations/observationContent'
import type { ObservationRecord } from '../../common/records/encounter'
import { groupBy } from '../../common/util/groupBy'

/*
 * The page has one section for a concept set, but two devices may each have begun the set before either had sent: the fee
 * stands in one, the weight in the other.
 */

const isSet = (observation: ObservationRecord) => Boolean(observation.groupMembers?.length) && !isOneField(observation)

const membersIn = ({ groupMembers = [] }: ObservationRecord) => groupMembers

/** Each set once, with the members of all that stand. */
export const inOneSet = (saved: Observations): ObservationRecord[] =>
  saved.flatMap(observation => {
    const alike = isSet(observation)
      ? saved.filter(other => isSet(other) && other.concept.uuid === observation.concept.uuid)
      : []
    if (alike.length < 2) return observation
    return alike[0] === observation ? { ...observation, groupMembers: alike.flatMap(membersIn) } : []
  })

/** What a section records, each member in the set in which it was saved. New ones go into the first. */
export const inTheirSets = (sections: Observations, saved: Observations): ObservationRecord[] =>
  sections.flatMap(section => {
    const sets = saved.filter(({ concept }) => concept.uuid === section.concept.uuid)
    if (sets.length < 2) return section
    const setOf = ({ uuid }: ObservationRecord) =>
      sets.find(set => uuid && everyObservation(set.groupMembers).some(each => each.uuid === uuid)) ?? section
    return [...groupBy(membersIn(section), member => setOf(member).uuid)].map(([uuid, groupMembers]) => ({
      ...section,
      uuid,
      groupMembers,
      voided: groupMembers.every(({ voided }) => voided),
    }))
  })
