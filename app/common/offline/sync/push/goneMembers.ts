import { everyObservation, type Observations } from '../../../domain/merge/observationContent'
import { fatesOf } from '../../../domain/merge/observationFates'
import { failureStatus, type Http, NO_ANSWER } from '../../../page/http/http'
import type { EncounterTransaction, ObservationRecord } from '../../../records/encounter'
import { allEnded } from '../../../util/calls/allEnded'
import { fewAtATime } from '../../../util/calls/fewAtATime'
import type { Constants } from '../../../util/constants/constants'
import { PATIENCE } from '../download'

interface Services {
  readonly constants: Pick<Constants, 'RESTWS_V1'>
  readonly http: Pick<Http, 'get'>
}

/** A refusal tells nothing of it, and is no reason to go without the encounter. */
const REFUSALS = [400, 403, 404, 500]
const AT_A_TIME = 3

async function voidedAtServer({ constants, http }: Services, known: ObservationRecord): Promise<ObservationRecord[]> {
  const url = `${constants.RESTWS_V1}/obs/${encodeURIComponent(String(known.uuid))}`
  const options = { params: { v: 'full' }, expected: REFUSALS, fresh: true, patience: PATIENCE }
  const answer = await http.get<ObservationRecord>(url, options).catch(failure => {
    if (failureStatus(failure) === NO_ANSWER) throw failure
  })
  if (!answer?.data.voided) return []
  const { comment, interpretation, obsDatetime: observationDateTime, value } = answer.data
  const { concept, formFieldPath, orderUuid, uuid } = known
  const entered = { value, comment, interpretation, observationDateTime, groupMembers: [] }
  return [{ uuid, concept, formFieldPath, orderUuid, ...entered, voided: true }]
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
  const fates = fatesOf(known, atServer.observations)
  const shown = new Set(everyObservation(atServer.observations).map(({ uuid }) => uuid))
  // Of a value that is taken back, only what it was can tell its copy.
  const isGone = ({ uuid, voided }: ObservationRecord) => uuid && !shown.has(uuid) && (voided || !(uuid in fates))
  const gone = new Map(
    everyObservation(known)
      .filter(isGone)
      .map(each => [each.uuid, each]),
  )
  const ask = fewAtATime(AT_A_TIME, (each: ObservationRecord) => voidedAtServer(services, each))
  const voided = (await allEnded([...gone.values()].map(each => ask(each)))).flat()
  return voided.length ? { ...atServer, observations: [...(atServer.observations ?? []), ...voided] } : atServer
}
