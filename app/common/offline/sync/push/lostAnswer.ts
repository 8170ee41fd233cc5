import { diagnosisMeaning, isSameTestOrder } from '../../../domain/encounterLists'
import { asShown, mergeServerAnswer } from '../../../domain/encounterMerge'
import { DrugCourses } from '../../../domain/merge/drugCourses'
import { everyObservation, standing } from '../../../domain/merge/observationContent'
import { fatesOf } from '../../../domain/merge/observationFates'
import { hasIdentifier } from '../../../page/http/answers'
import { failureStatus, type RequestOptions } from '../../../page/http/http'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  TestOrderRecord,
} from '../../../records/encounter'
import type { SentParts } from '../../queue/pushEvent'
import { PATIENCE } from '../download'
import type { PushServices } from './pushServices'

type Order = TestOrderRecord | DrugOrderRecord

/**
 * The encounter as the server has it; nothing when it has none. In doubt it fails, because "none" sends everything
 * again.
 */
export async function readAtServer(
  { constants, http }: Pick<PushServices, 'constants' | 'http'>,
  uuid: string,
): Promise<EncounterTransaction | undefined> {
  const read = <T>(resource: string, options: RequestOptions) =>
    http.get<T>(`${resource}/${encodeURIComponent(uuid)}`, { ...options, fresh: true, patience: PATIENCE })
  const whole = { params: { includeAll: 'true' }, expected: [404, 500], accepts: hasIdentifier('encounterUuid', uuid) }
  const isUnknown = (failure: unknown) => failureStatus(failure) === 404
  try {
    return (await read<EncounterTransaction>(constants.zanvikEncounterUrl, whole)).data
  } catch (failure) {
    // A server may also fail over an encounter that it doesn't know. The plain record tells.
    const isMissing =
      failureStatus(failure) === 500
        ? await read(constants.encounterUrl, { params: { v: 'ref' }, expected: [404] }).then(() => false, isUnknown)
        : isUnknown(failure)
    if (isMissing) return undefined
    throw failure
  }
}

const changeOf = ({ action, previousOrderUuid }: Order) =>
  action === 'REVISE' || action === 'DISCONTINUE' ? `${action} ${previousOrderUuid}` : 'NEW'

/**
 * Which of the orders that were posted the server has, under an identifier that the device has never seen. The same
 * person may have changed an order on another device too, and otherwise: `isRepeated` tells whether two say the same.
 */
function arrived<T extends Order>(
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

/**
 * Takes in what an earlier post left at the server, when its answer never came. All that the server doesn't have stays
 * to be sent, as does everything that can be sent twice without harm: observations, and edits of diagnoses.
 */
export function mergeLostAnswer(
  current: EncounterTransaction,
  posted: SentParts,
  atServer: EncounterTransaction,
): EncounterTransaction {
  const { encounterUuid, patientUuid } = current
  const leftToServer = Object.fromEntries(Object.entries(current).filter(([, value]) => value === null))
  const courses = new DrugCourses(current.encounterDateTime)
  const isSameCourse = (one: DrugOrderRecord, other: DrugOrderRecord) => courses.isRepeatedBy(one, other)
  const orders = arrived(isSameTestOrder, posted.orders, current.orders, atServer.orders)
  const drugOrders = arrived(isSameCourse, posted.drugOrders, current.drugOrders, atServer.drugOrders)
  // A post is stored whole or not at all. Observations are named on the device, so those of a new encounter tell.
  const isNew = !current.visitUuid
  const names = new Set(everyObservation(atServer.observations).map(({ uuid }) => uuid))
  const isStored = isNew && posted.observations?.some(({ uuid }) => names.has(uuid))
  const known = new Set(current.zanvikDiagnoses?.map(({ existingObs }) => existingObs))
  // What is voided in an older encounter may have been deleted before that post, and entered again in it.
  const isMade = ({ existingObs, voided }: DiagnosisRecord) => !known.has(existingObs) && (isNew || !voided)
  // A colleague may have ruled it out since.
  const meanings = atServer.zanvikDiagnoses
    ?.filter(isMade)
    .flatMap(each => [diagnosisMeaning(each), diagnosisMeaning({ ...each, diagnosisStatusConcept: null })])
  const zanvikDiagnoses = posted.zanvikDiagnoses?.filter(
    each => !each.existingObs && (isStored || meanings?.includes(diagnosisMeaning(each))),
  )
  // The disposition may since have been replaced by a colleague's. But what was posted with it may have come from
  // elsewhere, and the post have got lost: then the server has no disposition, or still the note that the post took back,
  // or lacks an observation of the post.
  const notes = standing(atServer.disposition?.additionalObs).map(({ uuid }) => uuid)
  const lacksPart =
    !atServer.disposition ||
    posted.disposition?.additionalObs?.some(({ uuid, voided }) => voided && notes.includes(uuid)) ||
    standing(posted.observations).some(({ uuid }) => !names.has(uuid))
  const hasArrived = isNew || (!lacksPart && [orders, drugOrders, zanvikDiagnoses].some(list => list?.length))
  const disposition = hasArrived ? posted.disposition : undefined
  const taken = { ...leftToServer, encounterUuid, patientUuid, orders, drugOrders, zanvikDiagnoses, disposition }
  const { observations } = current
  const fates = fatesOf(posted.observations ?? observations, atServer.observations, observations)
  return mergeServerAnswer(current, taken, asShown(atServer), fates)
}
