import { everyObservation, type Observations } from '../../domain/merge/observations/observationContent'
import { fatesOf } from '../../domain/merge/observations/observationFates'
import { hasIdentifier } from '../../page/http/answers'
import { failureStatus, type Http } from '../../page/http/http'
import type { EncounterTransaction, ObservationRecord } from '../../records/encounter'
import type { PatientRecord } from '../../records/patient'
import { allEnded } from '../../util/calls/allEnded'
import { fewAtATime } from '../../util/calls/fewAtATime'
import type { Constants } from '../../util/constants/constants'
import { PATIENCE } from './download'

interface Services {
  readonly constants: Pick<Constants, 'RESTWS_V1' | 'zanvikEncounterUrl'>
  readonly http: Pick<Http, 'get'>
}

/** How the server says that it won't tell. */
const WITHHELD: readonly unknown[] = [400, 403, 500]
const FRESH = { expected: [400, 403, 404, 500], fresh: true, patience: PATIENCE }
const AT_A_TIME = 3
const FIELDS = { encounter: 'ref', obs: 'full', patient: 'custom:(uuid,voided)' }

/** The record as it is there, voided or not; nothing when there is none. In doubt it fails: "no" sends everything again. */
async function find<T>({ constants, http }: Services, kind: keyof typeof FIELDS, uuid: string): Promise<T | undefined> {
  const options = { ...FRESH, params: { v: FIELDS[kind] }, accepts: hasIdentifier('uuid', uuid) }
  try {
    return (await http.get<T>(`${constants.RESTWS_V1}/${kind}/${encodeURIComponent(uuid)}`, options)).data
  } catch (failure) {
    if (failureStatus(failure) === 404) return undefined
    throw failure
  }
}

export const isAtServer = async (services: Services, kind: 'encounter' | 'patient', uuid: string): Promise<boolean> =>
  (await find(services, kind, uuid)) !== undefined

/** For what is no reason to hold back an encounter. */
const nullIfWithheld = (failure: unknown) =>
  WITHHELD.includes(failureStatus(failure)) ? null : Promise.reject(failure)

/** The same for an observation, and `null` when the server won't tell. */
export const findObservation = (services: Services, uuid: string) =>
  find<ObservationRecord>(services, 'obs', uuid).catch(nullIfWithheld)

/** The same for a patient. One whom the server has joined to another one is `voided`. */
export const findPatient = (services: Services, uuid: string) =>
  find<PatientRecord>(services, 'patient', uuid).catch(nullIfWithheld)

/**
 * What was posted may have been edited since, under the same identifiers. Side by side the two would compete for the one
 * copy that the server has made.
 */
function versionsIn(known: Observations): readonly Observations[] {
  const versions: ObservationRecord[][] = []
  for (const observation of known) {
    const free = versions.find(version => version.every(({ uuid }) => uuid !== observation.uuid))
    if (free) free.push(observation)
    else versions.push([observation])
  }
  return versions
}

/**
 * The server answers no voided member of a group. Those of the `known` observations that are gone without a trace are
 * asked for by name, and stand beside the groups.
 */
export async function withGoneMembers(
  services: Services,
  atServer: EncounterTransaction,
  known: Observations = [],
): Promise<EncounterTransaction> {
  const fates = versionsIn(known).map(version => [version, fatesOf(version, atServer.observations)] as const)
  const isUntold = (uuid: string) =>
    fates.some(([version, told]) => !(uuid in told) && everyObservation(version).some(each => each.uuid === uuid))
  const shown = new Set(everyObservation(atServer.observations).map(({ uuid }) => uuid))
  // Of a value that is taken back, only what it was can tell its copy.
  const isGone = ({ uuid, voided }: ObservationRecord) => uuid && !shown.has(uuid) && (voided || isUntold(uuid))
  const gone = new Map(everyObservation(known).flatMap(each => (isGone(each) ? [[String(each.uuid), each]] : [])))
  const ask = fewAtATime(AT_A_TIME, async (uuid: string, { concept, formFieldPath, orderUuid }: ObservationRecord) => {
    const found = await findObservation(services, uuid)
    if (!found?.voided) return []
    const { comment, interpretation, obsDatetime: observationDateTime, value, voided } = found
    const entered = { value, comment, interpretation, observationDateTime, groupMembers: [] }
    return [{ uuid, concept, formFieldPath, orderUuid, ...entered, voided }]
  })
  const voided = (await allEnded([...gone].map(([uuid, each]) => ask(uuid, each)))).flat()
  return voided.length ? { ...atServer, observations: [...(atServer.observations ?? []), ...voided] } : atServer
}

/** The encounter as the server has it, with what is gone of the `known` observations; nothing when it has none. */
export async function readAtServer(
  services: Services,
  uuid: string,
  known?: Observations,
  patience = PATIENCE,
): Promise<EncounterTransaction | undefined> {
  const whole = { ...FRESH, patience, params: { includeAll: 'true' }, accepts: hasIdentifier('encounterUuid', uuid) }
  const url = `${services.constants.zanvikEncounterUrl}/${encodeURIComponent(uuid)}`
  try {
    return await withGoneMembers(services, (await services.http.get<EncounterTransaction>(url, whole)).data, known)
  } catch (failure) {
    const status = failureStatus(failure)
    // A server may also fail over an encounter that it doesn't know. The plain record tells.
    if (status === 404 || (status === 500 && !(await isAtServer(services, 'encounter', uuid)))) return undefined
    throw failure
  }
}
