import type { ObservationRecord } from '../../records/encounter'

const COMMENTS = 'COMMENTS'

/** Moves the comments of a result beside its value, on every level. */
function gatherComments(observation: ObservationRecord): void {
  const members = observation.groupMembers ?? []
  for (const member of members) gatherComments(member)
  if (!members.length) return
  const comments = members.filter(({ concept }) => concept.name === COMMENTS)
  const groupMembers = members.filter(({ concept }) => concept.name !== COMMENTS)
  if (comments.length && groupMembers[0]) Object.assign(groupMembers[0], { additionalObs: comments })
  Object.assign(observation, { groupMembers })
}

function recordedAgainst(observations: readonly ObservationRecord[], orderUuid: unknown): ObservationRecord[] {
  return observations.flatMap(observation => {
    if (observation.orderUuid === orderUuid) return [observation]
    // Results stand below groups that belong to no order. What was recorded against another order is that order's own.
    return observation.orderUuid === null ? recordedAgainst(observation.groupMembers ?? [], orderUuid) : []
  })
}

export class OrderObservationsMapper {
  /** Gives every order the observations that were recorded against it. Changes both in place. */
  map(observations: readonly ObservationRecord[], orders: readonly { readonly uuid?: string | null }[]): void {
    for (const order of orders) {
      const own = order.uuid ? recordedAgainst(observations, order.uuid) : []
      for (const observation of own) gatherComments(observation)
      Object.assign(order, { observations: own })
    }
  }
}
