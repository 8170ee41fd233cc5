import type { ObservationFates } from '../../records/encounter'
import type { Observations } from './observationContent'
import { fatesOf, underPresentUuids } from './observationFates'

/** What a try had to say, under the identifiers with which it was posted. */
function asPosted(observations: Observations = [], fates: ObservationFates): Observations {
  const lastUuid = (uuid = ''): string => (fates[uuid]?.successor ? lastUuid(fates[uuid].successor) : uuid)
  return observations.map(each => ({
    ...each,
    uuid: lastUuid(each.uuid),
    groupMembers: asPosted(each.groupMembers, fates),
  }))
}

/**
 * The observations of one screen through the tries of its save. Of a try whose answer was lost the server may have
 * stored them, and it gives one that it corrects another identifier.
 */
export class RepeatedObservations {
  private last?: Observations
  private fates: ObservationFates = {}

  constructor(private readonly loaded: Observations = []) {}

  /** Whether something may have been stored already: then the server has to be asked what it has. */
  get wasTried(): boolean {
    return this.last !== undefined
  }

  /** All that the screen has named, and under the names that the server has given it since. */
  get known(): Observations {
    return [...this.loaded, ...(this.last ?? []), ...asPosted(this.last, this.fates)]
  }

  /** What the next try posts; `stored` is what the server has by then, with all that is voided. */
  toPost(observations: Observations, stored: Observations | undefined): Observations {
    const { last = [], loaded } = this
    this.last = observations
    if (!stored) return observations
    const known = { ...fatesOf(asPosted(last, this.fates), stored, [...loaded, ...last]), ...this.fates }
    const present = underPresentUuids(observations, stored, known)
    this.fates = present.fates
    return present.observations
  }
}
