import { diagnosisMeaning, isSameTestOrder } from '../../../domain/encounterLists'
import { asShown, mergeServerAnswer } from '../../../domain/encounterMerge'
import { DrugCourses } from '../../../domain/merge/drugCourses'
import { everyObservation, standing } from '../../../domain/merge/observationContent'
import { fatesOf } from '../../../domain/merge/observationFates'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  TestOrderRecord,
} from '../../../records/encounter'
import type { SentParts } from '../../queue/pushEvent'
import { findObservation } from './atServer'
import type { PushServices } from './pushServices'

type Order = TestOrderRecord | DrugOrderRecord

/**
 * Whether a post has arrived, which the server stores whole or not at all. It has what it was posted first under the
 * identifier of the device, so that it can be asked; nothing when the post held no such observation, or the server
 * won't tell.
 */
export async function hasArrived(
  services: PushServices,
  posted: SentParts,
  current: EncounterTransaction | undefined,
): Promise<boolean | undefined> {
  const isNew = (uuid = '') => posted.newObservations?.includes(uuid) && current?.newObservations?.includes(uuid)
  const witness = standing(everyObservation(posted.observations)).find(({ uuid }) => isNew(uuid))
  const found = witness && (await findObservation(services, String(witness.uuid)))
  return witness && found !== null ? found !== undefined : undefined
}

const changeOf = ({ action, previousOrderUuid }: Order) =>
  action === 'REVISE' || action === 'DISCONTINUE' ? `${action} ${previousOrderUuid}` : 'NEW'

/**
 * Which of the orders that were posted the server has, under an identifier that the device has never seen. The same
 * person may have changed an order on another device too, and otherwise: `isRepeated` tells whether two say the same.
 */
function found<T extends Order>(
  isRepeated: (known: T, posted: T) => boolean,
  posted: readonly T[] = [],
  current: readonly T[] = [],
  atServer: readonly T[] = [],
): T[] {
  // On the device the revision or withdrawal of a test has taken the place of the order that it names.
  const known = new Set(current.flatMap(({ uuid, previousOrderUuid }) => [uuid, previousOrderUuid]))
  const unknown = atServer.filter(({ uuid }) => !known.has(uuid))
  return posted.filter(order => {
    const place = unknown.findIndex(
      other => changeOf(other) === changeOf(order) && (order.action === 'DISCONTINUE' || isRepeated(other, order)),
    )
    if (place >= 0) unknown.splice(place, 1)
    return place >= 0
  })
}

/** What has probably arrived of a post for which the server can't be asked: it may just as well be a colleague's. */
function probablyArrived(current: EncounterTransaction, posted: SentParts, atServer: EncounterTransaction): SentParts {
  const courses = new DrugCourses(current.encounterDateTime)
  const isSameCourse = (one: DrugOrderRecord, other: DrugOrderRecord) => courses.isRepeatedBy(one, other)
  const orders = found(isSameTestOrder, posted.orders, current.orders, atServer.orders)
  const drugOrders = found(isSameCourse, posted.drugOrders, current.drugOrders, atServer.drugOrders)
  const known = new Set(current.zanvikDiagnoses?.map(({ existingObs }) => existingObs))
  // One that is voided may have been deleted before that post, and entered again in it. A colleague may have ruled one
  // out since.
  const meanings = atServer.zanvikDiagnoses
    ?.filter(({ existingObs, voided }) => !known.has(existingObs) && !voided)
    .flatMap(each => [diagnosisMeaning(each), diagnosisMeaning({ ...each, diagnosisStatusConcept: null })])
  const zanvikDiagnoses = posted.zanvikDiagnoses?.filter(
    each => !each.existingObs && meanings?.includes(diagnosisMeaning(each)),
  )
  // A colleague may have replaced the disposition since. But if the server has none, or still the note that the post took
  // back, the rest is a colleague's and the post has got lost.
  const notes = standing(atServer.disposition?.additionalObs).map(({ uuid }) => uuid)
  const lacksDisposition =
    !atServer.disposition ||
    posted.disposition?.additionalObs?.some(({ uuid, voided }) => voided && notes.includes(uuid))
  const evidence = [orders.filter(({ action }) => action !== 'DISCONTINUE'), drugOrders, zanvikDiagnoses]
  const disposition = !lacksDisposition && evidence.some(list => list?.length) ? posted.disposition : undefined
  return { ...posted, orders, drugOrders, zanvikDiagnoses, disposition }
}

/**
 * Takes in what an earlier post left at the server, when its answer never came. All that the server doesn't have stays
 * to be sent, as does everything that can be sent twice without harm: observations, and edits of diagnoses.
 */
export function mergeLostAnswer(
  current: EncounterTransaction,
  posted: SentParts,
  atServer: EncounterTransaction,
  hasArrived: boolean | undefined,
): EncounterTransaction {
  const { encounterUuid, observations, patientUuid, visitUuid } = current
  const leftToServer = Object.fromEntries(Object.entries(current).filter(([, value]) => value === null))
  // Only the device has named a new encounter, so if it is there, the post has arrived.
  const isCertain = hasArrived || !visitUuid
  const made = posted.zanvikDiagnoses?.filter(({ existingObs }: DiagnosisRecord) => !existingObs)
  const arrived = isCertain ? { ...posted, zanvikDiagnoses: made } : probablyArrived(current, posted, atServer)
  const taken = { ...leftToServer, ...arrived, observations: undefined, encounterUuid, patientUuid }
  const fates = fatesOf(posted.observations ?? observations, atServer.observations, observations)
  return mergeServerAnswer(current, taken, asShown(atServer), fates)
}
