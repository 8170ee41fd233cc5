import { everyObservation, type Observations, standing } from '../../../domain/merge/observations/observationContent'
import type { ObservationRecord } from '../../../records/encounter'
import { findObservation, readAtServer, withGoneMembers } from '../atServer'

type Services = Parameters<typeof readAtServer>[0]

/**
 * Whether a post has arrived: the server stores it whole or not at all, and keeps the identifiers of what was `made` in
 * it. One alone would prove little where it is missing, because a server may drop a value, as it does with all that is
 * posted in a group that others have replaced. Nothing when nobody knows.
 */
async function hasArrived(services: Services, known: Observations, shown: Observations = [], made: readonly unknown[]) {
  const isMade = ({ uuid }: ObservationRecord) => made.includes(uuid)
  const present = everyObservation(shown)
  if (present.some(isMade)) return true
  const isThere = ({ uuid }: ObservationRecord) => present.some(each => each.uuid === uuid && !each.voided)
  const madeIn = (observations: Observations = []): Observations =>
    standing(observations).flatMap(each => (isMade(each) ? each : isThere(each) ? madeIn(each.groupMembers) : []))
  const [proof] = madeIn(known)
  const witness = (proof ?? standing(everyObservation(known)).find(isMade))?.uuid
  const found = witness ? await findObservation(services, witness) : null
  if (found) return true
  return proof && found === undefined ? false : undefined
}

/** What has become of an encounter since a post whose answer was lost, and of the observations `known` here. */
export async function askAfterPost(
  services: Services,
  encounterUuid: string,
  known: Observations,
  made: readonly unknown[],
) {
  const read = await readAtServer(services, encounterUuid)
  const isThere = read && (await hasArrived(services, known, read.observations, made))
  const old = isThere === false ? known.filter(({ uuid }) => !made.includes(uuid)) : known
  return { hasArrived: isThere, atServer: read && (await withGoneMembers(services, read, old)) }
}
