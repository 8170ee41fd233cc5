import type { ObservationFate, ObservationFates, ObservationRecord } from '../../records/encounter'
import { generateUuid } from '../../util/uuid'
import { contentOf, everyObservation, type Observations, standing, valuesOf } from './observationContent'

/*
 * The server never changes an observation. It voids it and answers a copy under a new identifier, without telling
 * which became which, and takes no notice of what is posted under the old one. A screen that is open goes on naming the
 * old one, so the device keeps with the encounter what has become of it.
 */

type Pairs = Map<ObservationRecord, ObservationRecord>

function shareOf(old: ObservationRecord, candidate: ObservationRecord): number {
  const values = new Set(valuesOf(old))
  return valuesOf(candidate).filter(value => values.has(value)).length
}

/** Among siblings: the same identifier, else the same place and values, else the group with most values in common. */
function pairsOf(before: Observations, after: Observations, known: ReadonlySet<unknown>): Pairs {
  const pairs: Pairs = new Map()
  const free = new Set(standing(after).filter(({ uuid }) => !known.has(uuid)))
  const pairBy = (candidates: Observations, choose: (old: ObservationRecord) => ObservationRecord | undefined) => {
    for (const old of candidates) {
      const next = pairs.has(old) ? undefined : choose(old)
      if (!next) continue
      pairs.set(old, next)
      free.delete(next)
    }
  }
  pairBy(before, old => after.find(({ uuid, voided }) => !voided && uuid === old.uuid))
  const contents = new Map([...free].map(next => [next, contentOf(next)]))
  pairBy(standing(before), old => {
    const content = contentOf(old)
    return [...free].find(next => contents.get(next) === content)
  })
  pairBy(
    standing(before),
    old => [...free].filter(next => shareOf(old, next)).sort((a, b) => shareOf(old, b) - shareOf(old, a))[0],
  )
  return pairs
}

/**
 * What the server has made of the observations `before`, as far as `after` shows it. `others` are further ones that the
 * device knows, and that are therefore nobody's copy.
 */
export function fatesOf(before: Observations = [], after: Observations = [], others: Observations = []) {
  const known = new Set(everyObservation([...before, ...others]).map(({ uuid }) => uuid))
  const voidedCopies = new Map(everyObservation(after).flatMap(each => (each.voided ? [[each.uuid, each]] : [])))
  const fates: Record<string, ObservationFate> = {}
  const end = ({ uuid = '', voided }: ObservationRecord) => {
    const copy = voidedCopies.get(uuid)
    if (voided || copy) fates[uuid] = copy && !voided ? { content: contentOf(copy) } : {}
  }
  const follow = (olds: Observations = [], news: Observations = []) => {
    const pairs = pairsOf(olds, news, known)
    for (const old of olds) {
      const next = pairs.get(old)
      if (!next) everyObservation([old]).forEach(end)
      else follow(old.groupMembers, next.groupMembers)
      if (next && old.uuid && next.uuid !== old.uuid) fates[old.uuid] = { successor: next.uuid }
    }
  }
  follow(before, after)
  return fates as ObservationFates
}

/** The posted values that the server shows neither under their own identifier nor under a new one. */
export function leftOut(posted: Observations = [], answered: Observations = []): ObservationRecord[] {
  const fates = fatesOf(posted, answered)
  const shown = new Set(standing(everyObservation(answered)).map(({ uuid }) => uuid))
  return standing(everyObservation(posted)).filter(({ uuid = '' }) => !shown.has(fates[uuid]?.successor ?? uuid))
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
  const renamed = (observation: ObservationRecord, isInNewGroup: boolean): ObservationRecord[] => {
    if (!observation.uuid) return [observation]
    const uuid = presentUuid(observation.uuid)
    const hasEnded = isInNewGroup || (present.has(uuid) ? Boolean(present.get(uuid)?.voided) : uuid in fates)
    if (hasEnded && (observation.voided || (!isInNewGroup && fates[uuid]?.content === contentOf(observation))))
      return []
    if (hasEnded) fates[uuid] = { successor: generateUuid() }
    const groupMembers = observation.groupMembers?.flatMap(member => renamed(member, hasEnded))
    return [{ ...observation, uuid: hasEnded ? fates[uuid]?.successor : uuid, ...(groupMembers && { groupMembers }) }]
  }
  return { observations: saved.flatMap(each => renamed(each, false)), fates: fates as ObservationFates }
}
