import type { ObservationRecord } from '../../../records/encounter'
import type { Observations } from './observationContent'

const voided = (observation: ObservationRecord): ObservationRecord => ({
  ...observation,
  voided: true,
  groupMembers: observation.groupMembers?.map(voided),
})

/** Identifiers for the new observations of one screen, the same at every try of its save. */
export class ObservationNames {
  private readonly byPlace = new Map<string, string>()
  private last: Observations = []

  constructor(private readonly newUuid: () => string) {}

  /** All with an identifier, followed by the voided ones that an earlier try had and that have been cleared since. */
  give(observations: Observations): Observations {
    this.last = this.named(observations, this.last, '', new Set(this.byPlace.values()))
    return this.last
  }

  private named(
    siblings: Observations,
    earlier: Observations,
    parent: string,
    given: ReadonlySet<unknown>,
  ): Observations {
    const counts = new Map<string, number>()
    const nameOf = ({ concept, formFieldPath, orderUuid }: ObservationRecord) => {
      const field = [parent, concept.uuid, formFieldPath, orderUuid].join(' ')
      const count = counts.get(field) ?? 0
      counts.set(field, count + 1)
      const name = this.byPlace.get(`${field} ${count}`) ?? this.newUuid()
      this.byPlace.set(`${field} ${count}`, name)
      return name
    }
    const unmatched = new Map(earlier.map(each => [each.uuid, each]))
    const present = siblings.map(observation => {
      if (!observation.uuid && observation.voided) return observation
      const uuid = observation.uuid || nameOf(observation)
      const members = unmatched.get(uuid)?.groupMembers ?? []
      unmatched.delete(uuid)
      return { ...observation, uuid, groupMembers: this.named(observation.groupMembers ?? [], members, uuid, given) }
    })
    return [...present, ...[...unmatched.values()].filter(({ uuid }) => given.has(uuid)).map(voided)]
  }
}
