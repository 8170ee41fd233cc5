import { everyObservation, type Observations, standing } from '../../../domain/merge/observationContent'
import { findObservation, readAtServer } from './atServer'

/**
 * What has become of an encounter since a post whose answer was lost. The server stores a post whole or not at all, and
 * keeps the identifiers of `made` observations, so it can be asked for one of them. Whether the post `hasArrived` stays
 * open when it held none, or the server won't tell.
 */
export async function askAfterPost(
  services: Parameters<typeof readAtServer>[0],
  encounterUuid: string,
  known: Observations,
  made: readonly unknown[],
) {
  const isMade = ({ uuid }: { readonly uuid?: string }) => made.includes(uuid)
  const witness = standing(everyObservation(known)).find(isMade)?.uuid
  const found = witness ? await findObservation(services, witness) : null
  const hasArrived = found === null ? undefined : found !== undefined
  const old = hasArrived === false ? known.filter(each => !isMade(each)) : known
  return { hasArrived, atServer: await readAtServer(services, encounterUuid, old) }
}
