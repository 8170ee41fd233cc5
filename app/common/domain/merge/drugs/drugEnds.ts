import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { endsByStop, giveSameDose } from '../../orders/drugs/administration'
import { dateOf } from '../../orders/drugs/drugTimes'
import { DrugCourses } from './drugCourses'
import { changedBy, isNamed, isStop } from './drugOrderChanges'
import { changeOf, latest, standingIn } from './drugOrderMerge'
import { isCoveredByOthers, presentlyBefore } from './presentTimes'

type Orders = readonly DrugOrderRecord[]
type Refused = readonly DrugOrderRecord['localUuid'][]

const isPast = (date: unknown) => Number(dateOf(date) ?? Number.POSITIVE_INFINITY) <= Number(DateUtil.now())

/** Whether somebody has stopped the drug by this order. One that has only run out tells of what was taken. */
export const hasStopped = (order: DrugOrderRecord) =>
  isStop(order) || (endsByStop(order) && isPast(order.autoExpireDate))

/**
 * The order that this unsent one revises or stops, when that has run out before the server heard of it. The server takes a
 * change of an earlier day as of then.
 */
function runOutBefore(order: DrugOrderRecord, orders: Orders, refused: Refused): DrugOrderRecord | undefined {
  const uuid = order.uuid ? undefined : changedBy(order)
  const given = dateOf(order.dateActivated)
  const isOfEarlierDay = given && given < DateUtil.today() && !refused.includes(order.localUuid)
  const hasRunOut = ({ effectiveStopDate }: DrugOrderRecord) =>
    isPast(effectiveStopDate) && !(isOfEarlierDay && given <= (dateOf(effectiveStopDate) ?? given))
  return orders.find(each => each.uuid && each.uuid === uuid && !each.dateStopped && hasRunOut(each))
}

/**
 * What is left of an unsent change of an order that has run out meanwhile, which the server refuses: a revision goes on
 * from there as a new order, or waits to be settled when its own time ended before. What only ended the drug has nothing
 * left to say.
 */
function afterRunOut(order: DrugOrderRecord, own: Orders, courses: DrugCourses, refused: Refused): Orders {
  const earlier = runOutBefore(order, courses.everywhere(own), refused)
  if (!earlier) return [order]
  if (isStop(order)) return []
  const rest = courses.restAfter(order, earlier)
  if (!rest && courses.isTakenAlike(order, earlier)) return []
  return [{ ...(rest ?? order), action: null, previousOrderUuid: null }]
}

/** How others have ended an order: by a change, or by deleting it. */
const endIn = (sent: Orders, uuid: string | undefined) =>
  changeOf(sent, uuid) ?? sent.find(order => order.uuid === uuid && order.voided)

/**
 * The unsent orders that must not reach the patient, as far as the device knows what the server has: others have changed
 * the same order, or the one that a refill was to go on with, or give the drug. Most of them the server refuses.
 */
function clashingWith(own: Orders, courses: DrugCourses): Orders {
  const all = courses.everywhere(own)
  const [sent, standing] = [all.filter(({ uuid }) => uuid), standingIn(all)]
  const overlaps = (order: DrugOrderRecord) =>
    standing.includes(order) &&
    (standing.some(other => other.uuid && courses.overlap(order, other)) || isCoveredByOthers(order, all, courses))
  /** Whether nobody gives the drug as the order before it did, so that the patient would begin anew with it. */
  const isLeftAlone = (order: DrugOrderRecord): boolean => {
    const before = isStop(order) ? undefined : all.find(each => isNamed(each, order.follows))
    const change = changeOf(all, before?.uuid)
    const isDecidedHere = change && (own.includes(change) || (isStop(change) && !change.uuid))
    if (!before || isDecidedHere) return false
    const last = latest(all, before)
    if (last && endsByStop(last)) return Boolean(last.uuid && !last.localUuid)
    const fate = presentlyBefore(order, all)
    if (!fate) return true
    return fate.uuid ? giveSameDose(order, before) && !giveSameDose(order, fate) : clashes(fate)
  }
  const clashes = (order: DrugOrderRecord) =>
    !order.uuid && (Boolean(endIn(sent, changedBy(order))) || isLeftAlone(order) || overlaps(order))
  return own.filter(clashes)
}

/** Whether others have ended the drug too and nobody gives it, or a save has decided what becomes of it since. */
function isForestalled(order: DrugOrderRecord, own: Orders, courses: DrugCourses): boolean {
  const [all, uuid] = [courses.everywhere(own), changedBy(order)]
  const sent = all.filter(each => each.uuid)
  const fate = latest(all, endIn(sent, uuid))
  // What was given again on this device was saved beside the end.
  const isGivenAgain = (other: DrugOrderRecord) =>
    courses.elsewhere.includes(other) &&
    !other.localUuid &&
    !isPast(other.autoExpireDate) &&
    courses.overlap({ ...order, action: 'NEW' }, other)
  if (!fate?.uuid) return fate !== undefined
  return (isStop(fate) || Boolean(fate.voided)) && !(isStop(order) && standingIn(all).some(isGivenAgain))
}

/**
 * The orders without the unsent ends of drugs that others have forestalled: the server would refuse such an end, and
 * everything with it. So it would the days before the stop of a prescription, when somebody else has given the drug for
 * them.
 */
export function withoutIdleEnds(orders: Orders, courses: DrugCourses): Orders {
  const clashing = clashingWith(orders, courses)
  const isIdle = (order: DrugOrderRecord) =>
    changedBy(order) ? isForestalled(order, orders, courses) : clashing.includes(order)
  return orders.filter(order => order.uuid || !hasStopped(order) || !isIdle(order))
}

/** An encounter without the drugs' ends that have nothing left to say. `refused` names the orders that the server refused. */
export function withoutIdleDrugEnds(
  stored: EncounterTransaction,
  encounters: readonly EncounterTransaction[],
  refused: Refused = [],
) {
  const [before, courses] = [stored.drugOrders ?? [], new DrugCourses(stored, encounters)]
  return {
    ...stored,
    drugOrders: withoutIdleEnds(before, courses).flatMap(order => afterRunOut(order, before, courses, refused)),
  }
}

/** The unsent drug orders that the server refuses until somebody has settled them, as far as the `encounters` tell. */
export function refusedDrugOrders(stored: EncounterTransaction, encounters: readonly EncounterTransaction[]) {
  // Of a long history nearly everything is sent.
  if (!stored.drugOrders?.some(({ uuid }) => !uuid)) return []
  return clashingWith(withoutIdleDrugEnds(stored, encounters).drugOrders, new DrugCourses(stored, encounters))
}
