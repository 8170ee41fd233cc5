import type { DrugOrderRecord, EncounterTransaction, PostedParts, TestOrderRecord } from '../../../records/encounter'
import { asShown, mergeServerAnswer } from '../../encounterMerge'
import { arrivedDiagnoses } from '../diagnoses'
import { arrivedDisposition } from '../disposition'
import { DrugCourses } from '../drugs/drugCourses'
import { fatesOf } from '../observations/observationFates'
import { isSameTestOrder } from '../testOrders'
import { withoutRepeats } from './repeatedPost'

type Order = TestOrderRecord | DrugOrderRecord

const changeOf = ({ action, previousOrderUuid }: Order) =>
  action === 'REVISE' || action === 'DISCONTINUE' ? `${action} ${previousOrderUuid}` : 'NEW'

/**
 * Which of the orders that were posted the server has under an identifier that is new here. The same person may have
 * changed an order elsewhere too, and otherwise: `isRepeated` tells whether two say the same.
 */
function found<T extends Order>(
  isRepeated: (known: T, posted: T) => boolean,
  posted: readonly T[] = [],
  current: readonly T[] = [],
  atServer: readonly T[] = [],
): T[] {
  // On a device the revision or withdrawal of a test has taken the place of the order that it names.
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
 * What the server has of a post whose answer was lost. Where nobody knows whether it `hasArrived`, an entry probably has if
 * the server has one that says the same and was not `known` before: it may just as well be a colleague's.
 */
export function arrivedOf(
  known: Partial<EncounterTransaction>,
  posted: PostedParts,
  atServer: EncounterTransaction,
  hasArrived: boolean | undefined,
): PostedParts {
  if (hasArrived !== undefined) return hasArrived ? posted : {}
  const courses = new DrugCourses(atServer)
  const isSameCourse = (one: DrugOrderRecord, other: DrugOrderRecord) => courses.isRepeatedBy(one, other)
  const orders = found(isSameTestOrder, posted.orders, known.orders, atServer.orders)
  const drugOrders = found(isSameCourse, posted.drugOrders, known.drugOrders, atServer.drugOrders)
  const zanvikDiagnoses = arrivedDiagnoses(posted.zanvikDiagnoses, known.zanvikDiagnoses, atServer.zanvikDiagnoses)
  const evidence = [orders.filter(({ action }) => action !== 'DISCONTINUE'), drugOrders, zanvikDiagnoses]
  const hasOthers = evidence.some(list => list?.length)
  const disposition = arrivedDisposition(posted.disposition, atServer.disposition, hasOthers)
  return { ...posted, orders, drugOrders, zanvikDiagnoses, disposition }
}

/**
 * Takes in what earlier posts have left at the server, when their answers never came. All that has not `arrived` stays to
 * be sent, as does everything that can be sent twice without harm: observations, and edits of diagnoses.
 */
export function mergeLostAnswer(
  current: EncounterTransaction,
  arrived: PostedParts,
  atServer: EncounterTransaction,
): EncounterTransaction {
  const { encounterUuid, observations, patientUuid } = current
  const leftToServer = Object.fromEntries(Object.entries(current).filter(([, value]) => value === null))
  const taken = { ...leftToServer, ...arrived, observations: undefined, encounterUuid, patientUuid }
  // A drug is posted alone, and tells nothing of what was recorded beside it.
  const posted = arrived.observations ?? []
  const others = observations?.filter(({ uuid }) => !posted.some(each => each.uuid === uuid)) ?? []
  const fates = fatesOf([...posted, ...others], atServer.observations, observations)
  return mergeServerAnswer(current, taken, asShown(withoutRepeats(atServer, arrived)), fates)
}
