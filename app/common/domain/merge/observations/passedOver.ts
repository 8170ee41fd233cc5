import { touchedSince } from '../untouched'
import { layObservation } from './layObservation'
import { everyObservation, type Observations, standing, withoutVoided } from './observationContent'
import { fatesOf, isCopyOf, underPresentUuids } from './observationFates'

/**
 * Whether the server may have taken no notice of something that was posted: a value that it shows neither under its own
 * identifier nor under a new one, or a withdrawal, of which nothing tells but that it shows what nobody posted.
 */
export function mayHavePassedOver(posted: Observations = [], answered: Observations = []): boolean {
  const fates = fatesOf(posted, answered)
  const all = everyObservation(posted)
  const expected = new Set(standing(all).map(({ uuid = '' }) => fates[uuid]?.successor ?? uuid))
  const shown = new Set(standing(everyObservation(answered)).map(({ uuid = '' }) => uuid))
  const isIn = (others: ReadonlySet<string>) => (uuid: string) => others.has(uuid)
  return ![...expected].every(isIn(shown)) || (all.some(({ voided }) => voided) && ![...shown].every(isIn(expected)))
}

/**
 * What a post had to say of observations that others had changed meanwhile, under the identifiers that these have now:
 * the server takes no notice of that. `whole` is what it has, with all that is voided, and `complete` what of it stands
 * with what is still to be sent.
 */
export function passedOver(posted: Observations = [], whole: Observations = []) {
  const present = withoutVoided(whole)
  const { observations, fates } = underPresentUuids(posted, present, fatesOf(posted, whole))
  const atServer = new Map(everyObservation(whole).map(each => [each.uuid, each]))
  // Of what the server has taken, the value may come back in another form.
  const values = standing(everyObservation(posted)).filter(({ groupMembers }) => !groupMembers?.length)
  const taken = values.flatMap(each => {
    const next = atServer.get((each.uuid && fates[each.uuid]?.successor) ?? each.uuid)
    const isTaken = next && !next.voided && (next.uuid === each.uuid || isCopyOf(each, next, atServer.get(each.uuid)))
    return isTaken ? [{ ...each, uuid: next.uuid }] : []
  })
  const unsaid = touchedSince([...present, ...taken], observations)
  return { unsaid, complete: unsaid.reduce(layObservation, present), fates }
}
