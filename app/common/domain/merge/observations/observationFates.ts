import type { ObservationFate, ObservationFates, ObservationRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { generateUuid } from '../../../util/uuid'
import {
  contentOf,
  everyObservation,
  isOneField,
  membersOf,
  type Observations,
  placeOf,
  standing,
  valuesOf,
} from './observationContent'
import { ownField } from './ownField'

/*
 * The server never changes an observation. It voids it and answers a copy under a new identifier, without telling
 * which became which, and takes no notice of what is posted under the old one. A screen that is open goes on naming the
 * old one, so the device keeps with the encounter what has become of it.
 */

const timeOf = ({ observationDateTime }: ObservationRecord) =>
  DateUtil.parse(observationDateTime as DateValue)?.getTime() ?? Number.NaN

const isOfSameTime = (one: ObservationRecord, other: ObservationRecord) => Math.abs(timeOf(one) - timeOf(other)) < 1000

/**
 * Whether the server has made `next` of what was posted as `old`. It may give a value another form, but the copy bears
 * the time of that save, which what was `corrected` doesn't. What is posted without a time gets one from the server.
 */
export function isCopyOf(old: ObservationRecord, next: ObservationRecord, corrected: ObservationRecord | undefined) {
  if (!old.observationDateTime) return contentOf(next) === contentOf(old)
  if (!isOfSameTime(old, next)) return false
  const isCorrection = corrected && !isOfSameTime(corrected, old)
  return isCorrection ? placeOf(next) === placeOf(old) : contentOf(next) === contentOf(old)
}

function shareOf(old: readonly ObservationRecord[], candidate: ObservationRecord): number {
  const values = new Set(old.flatMap(valuesOf))
  return valuesOf(candidate).filter(value => values.has(value)).length
}

const isSet = (observation: ObservationRecord) => Boolean(observation.groupMembers?.length) && !isOneField(observation)

/** Finds out what the server has made of observations. What is `known` on the device is nobody's copy. */
class Succession {
  readonly fates: Record<string, ObservationFate> = {}
  private readonly voided: ReadonlyMap<unknown, ObservationRecord>
  private readonly voidedByOthers: Observations

  constructor(
    atServer: Observations,
    private readonly known: ReadonlySet<unknown>,
  ) {
    const voided = everyObservation(atServer).filter(each => each.voided)
    this.voided = new Map(voided.map(each => [each.uuid, each]))
    this.voidedByOthers = voided.filter(({ uuid }) => !known.has(uuid))
  }

  follow(before: Observations = [], after: Observations = []): void {
    const pairs = this.pairsOf(before, after)
    for (const old of before) {
      const next = pairs.get(old)
      if (!next) this.end(old)
      else this.follow(old.groupMembers, next.groupMembers)
      if (!next?.uuid || !old.uuid || next.uuid === old.uuid) continue
      // Somebody may have corrected the copy without another time, or the server has given the value another form.
      const isChanged = !old.groupMembers?.length && contentOf(next) !== contentOf(old) && this.isCopy(old, next)
      this.fates[old.uuid] = { successor: next.uuid, ...(isChanged && { content: contentOf(old) }) }
    }
  }

  private end(old: ObservationRecord): void {
    const original = this.originalOf(old)
    if (old.uuid && (old.voided || original))
      this.fates[old.uuid] = original && !old.voided ? { content: contentOf(original) } : {}
    // "Abnormal" alone says too little to tell whose it was.
    if (isOneField(old) && !original && !old.voided) return
    for (const member of membersOf(old)) this.end(member)
  }

  private isCopy(old: ObservationRecord, next: ObservationRecord): boolean {
    return isCopyOf(old, next, this.voided.get(old.uuid))
  }

  /**
   * Somebody may have changed its copy before the device ever heard of that. A group may have been copied without all
   * that was posted in it.
   */
  private wasOvertaken(old: ObservationRecord): boolean {
    const corrected = old.groupMembers?.length ? undefined : this.voided.get(old.uuid)
    return this.voidedByOthers.some(each => isCopyOf(old, each, corrected))
  }

  /** What an observation recorded before anybody changed it, as far as the server has kept that. */
  private originalOf(old: ObservationRecord): ObservationRecord | undefined {
    if (this.wasOvertaken(old)) return old
    const copy = this.voided.get(old.uuid)
    const groupMembers = old.groupMembers?.flatMap(each => this.originalOf(each) ?? [])
    return copy && { ...copy, voided: false, groupMembers }
  }

  /**
   * Among siblings: the same identifier, else the same place and values, now or originally, else the group with most
   * values in common, else the only one in its place, else the same place and time of saving.
   */
  private pairsOf(before: Observations, after: Observations) {
    const pairs = new Map<ObservationRecord, ObservationRecord>()
    const free = new Set(standing(after).filter(({ uuid }) => !this.known.has(uuid)))
    const pairBy = (candidates: Observations, choose: (old: ObservationRecord) => ObservationRecord | undefined) => {
      for (const old of candidates) {
        const next = pairs.has(old) ? undefined : choose(old)
        if (!next) continue
        pairs.set(old, next)
        free.delete(next)
      }
    }
    const contents = new Map([...free].map(next => [next, contentOf(next)]))
    const withContentOf = (old: ObservationRecord | undefined) => {
      const content = old && contentOf(old)
      return [...free].find(next => contents.get(next) === content)
    }
    pairBy(before, old => {
      const same = after.find(({ uuid, voided }) => !voided && uuid === old.uuid)
      // A correction of a field that somebody else has corrected too stands in a group of its own.
      return (same && isOneField(same) && contentOf(same) !== contentOf(old) && withContentOf(old)) || same
    })
    pairBy(standing(before), withContentOf)
    pairBy(before, old => withContentOf(this.originalOf(old)))
    pairBy(before, old => {
      const values = [...standing([old]), this.originalOf(old) ?? []].flat()
      const groups = [...free].filter(next => !isOneField(next) && shareOf(values, next))
      return groups.sort((a, b) => shareOf(values, b) - shareOf(values, a))[0]
    })
    // Nothing is left in a group of which somebody has corrected every value.
    const replaced = before.filter(old => isSet(old) && this.voided.has(old.uuid) && !pairs.has(old))
    pairBy(replaced, old => {
      const isInItsPlace = (each: ObservationRecord) => isSet(each) && placeOf(each) === placeOf(old)
      const [next, ...others] = [...free].filter(isInItsPlace)
      return others.length === 0 && replaced.filter(isInItsPlace).length === 1 ? next : undefined
    })
    pairBy(
      standing(before).filter(old => !this.wasOvertaken(old)),
      old => [...free].find(next => this.isCopy(old, next)),
    )
    return pairs
  }
}

/** The identifier of what stands at last in the place of an observation. */
export const lastUuid = (uuid: string, fates: ObservationFates): string =>
  fates[uuid]?.successor ? lastUuid(fates[uuid].successor, fates) : uuid

/**
 * What the server has made of the observations `before`, as far as `after` shows it. `others` are further ones that the
 * device knows.
 */
export function fatesOf(
  before: Observations = [],
  after: Observations = [],
  others: Observations = [],
): ObservationFates {
  // Most encounters of a download are new to the device.
  if (!before.length) return {}
  const succession = new Succession(after, new Set(everyObservation([...before, ...others]).map(({ uuid }) => uuid)))
  succession.follow(before, after)
  return succession.fates
}

/**
 * The observations of a save under the identifiers that they have in `stored`. What is voided there stays so: a value
 * entered in its place is a new observation, and one that only repeats what somebody else took away is left out.
 */
export function underPresentUuids(saved: Observations, stored: Observations, known: ObservationFates = {}) {
  const fates = { ...known }
  const present = new Map(everyObservation(stored).map(each => [each.uuid, each]))
  const presentUuid = (uuid: string): string => {
    const successor = present.has(uuid) && !present.get(uuid)?.voided ? undefined : fates[uuid]?.successor
    return successor ? presentUuid(successor) : uuid
  }
  const fields = [...present.values()].filter(each => !each.voided && isOneField(each))
  const renamed = (entry: ObservationRecord, newGroup?: ObservationRecord): ObservationRecord[] => {
    const observation = newGroup ? entry : ownField(entry, { fields, fates, presentUuid })
    if (!observation) return []
    const { uuid: named } = observation
    if (!named) return [observation]
    const uuid = presentUuid(named)
    const hasEnded = Boolean(newGroup) || (present.has(uuid) ? Boolean(present.get(uuid)?.voided) : uuid in fates)
    const isSaid = [uuid, named].some(each => fates[each]?.content === contentOf(observation))
    const isRepeated = isSaid && !(newGroup && isOneField(newGroup))
    if (observation.voided ? hasEnded : isRepeated) return []
    if (hasEnded) fates[uuid] = { successor: generateUuid() }
    else if (uuid !== named) fates[named] = { successor: uuid }
    const newParent = hasEnded ? observation : undefined
    const groupMembers = observation.groupMembers?.flatMap(member => renamed(member, newParent))
    // All that the save says of this group has ended already. What others have put there stays.
    if ((observation.voided || hasEnded) && observation.groupMembers?.length && !groupMembers?.length) return []
    return [{ ...observation, uuid: hasEnded ? fates[uuid]?.successor : uuid, ...(groupMembers && { groupMembers }) }]
  }
  return { observations: saved.flatMap(each => renamed(each)), fates: fates as ObservationFates }
}
