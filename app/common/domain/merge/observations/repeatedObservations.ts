import type { ObservationFates } from '../../../records/encounter'
import type { Observations } from './observationContent'
import { fatesOf, lastUuid, underPresentUuids } from './observationFates'

/** What a try had to say, under the identifiers with which it was posted. */
function asPosted(observations: Observations = [], fates: ObservationFates): Observations {
  return observations.map(each => ({
    ...each,
    uuid: lastUuid(each.uuid ?? '', fates),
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

  /** Takes note of what the server has made of the last try. `stored` is what it has, with all that is voided. */
  meet(stored: Observations = []): void {
    const { fates, last = [], loaded } = this
    this.fates = { ...fatesOf(asPosted(last, fates), stored, [...loaded, ...last]), ...fates }
  }

  /** What the next try posts; `stored` is what the server has by then, if it has the encounter. */
  toPost(observations: Observations, stored: Observations | undefined): Observations {
    if (stored) this.meet(stored)
    this.last = observations
    if (!stored) return observations
    const present = underPresentUuids(observations, stored, this.fates)
    this.fates = present.fates
    return present.observations
  }
}
