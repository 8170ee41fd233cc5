import type { DrugOrderRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { DrugCourses } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'
import { latest, standingIn, successorOf } from './drugOrderMerge'

type Orders = readonly DrugOrderRecord[]

interface Known {
  /** The drug orders of the patient's other encounters. */
  readonly elsewhere: Orders
  readonly courses: DrugCourses
}

/** What other encounters have made of the order that this one revises or stops, if the device knows of that. */
function fateOfChanged(order: DrugOrderRecord, elsewhere: Orders): DrugOrderRecord | undefined {
  const changed = order.uuid ? undefined : changedBy(order)
  return changed
    ? latest(elsewhere, elsewhere.find(({ uuid }) => uuid === changed) ?? successorOf(elsewhere, changed))
    : undefined
}

const isOver = ({ autoExpireDate }: DrugOrderRecord) =>
  Number(DateUtil.parse(autoExpireDate as DateValue) ?? Number.POSITIVE_INFINITY) <= Number(DateUtil.now())

const hasRunOut = ({ effectiveStopDate }: DrugOrderRecord) =>
  Number(DateUtil.parse(effectiveStopDate as DateValue) ?? Number.POSITIVE_INFINITY) < Number(DateUtil.now())

/** Whether somebody has stopped the drug by this order. One that has only run out tells of what was taken. */
const hasStopped = (order: DrugOrderRecord) => isStop(order) || Boolean(order.isCutShort && isOver(order))

/**
 * Whether an unsent order that ends a drug has nothing left to say, because the drug has been stopped already. But a stop
 * stays as long as another encounter gives the drug again for the time that was to be without it.
 */
function isSettled(order: DrugOrderRecord, own: Orders, { elsewhere, courses }: Known): boolean {
  const all = [...elsewhere, ...own]
  const fate = hasStopped(order) ? fateOfChanged(order, all) : undefined
  if (!fate?.uuid) return false
  const isGivenAgain = (other: DrugOrderRecord) =>
    elsewhere.includes(other) && !isOver(other) && courses.overlap({ ...order, action: 'NEW' }, other)
  if (isStop(order) && standingIn(all).some(isGivenAgain)) return false
  return isStop(fate) || Boolean(fate.voided)
}

/** The order that this unsent one revises or stops, when that has run out before the server heard of it. */
function runOutBefore(order: DrugOrderRecord, known: Orders): DrugOrderRecord | undefined {
  const uuid = order.uuid ? undefined : changedBy(order)
  return known.find(each => each.uuid && each.uuid === uuid && !each.dateStopped && hasRunOut(each))
}

/**
 * An unsent change of an order that has run out meanwhile, which the server refuses: a stop has nothing left to say, and a
 * revision goes on from there as a new order.
 */
function afterRunOut(order: DrugOrderRecord, known: Orders, courses: DrugCourses): DrugOrderRecord | undefined {
  const earlier = runOutBefore(order, known)
  if (!earlier) return order
  if (isStop(order)) return undefined
  const rest = courses.restAfter(order, earlier)
  return rest ? { ...rest, action: null, previousOrderUuid: null } : order
}

/** Whether an order revises or stops one that has run out, or that another encounter has revised or stopped. */
function changesEnded(order: DrugOrderRecord, elsewhere: Orders): boolean {
  if (runOutBefore(order, elsewhere)) return true
  const fate = fateOfChanged(order, elsewhere)
  return fate !== undefined && (fate.uuid !== changedBy(order) || !standingIn(elsewhere).includes(fate))
}

/**
 * The unsent orders that the server refuses, as far as the device knows what it has. An order gives way also to a change
 * of it that is still to be sent.
 */
export function clashingWith(elsewhere: Orders, own: Orders, courses: DrugCourses): Orders {
  const all = [...elsewhere, ...own]
  const [sent, standing] = [all.filter(({ uuid }) => uuid), standingIn(all)]
  const overlaps = (order: DrugOrderRecord) =>
    standing.includes(order) && standing.some(other => sent.includes(other) && courses.overlap(order, other))
  return own.filter(order => !order.uuid && (changesEnded(order, sent) || overlaps(order)))
}

/** Whether an order has been ended nobody knows how: maybe by this unsent change of it, whose answer was lost. */
export function mayHaveArrived(change: DrugOrderRecord, known: Orders): boolean {
  const sent = known.filter(({ uuid }) => uuid)
  return sent.some(old => old.uuid === changedBy(change) && !isStop(old)) && !successorOf(sent, changedBy(change))
}

/**
 * Has an unsent end of a drug nothing left to say? Others have ended the drug too and nobody gives it, or it has run out.
 * Then it is left out, because the server would refuse it and everything with it. So it would the days before the stop of
 * a prescription, when somebody else has given the drug for them.
 */
export function withoutSettledEnds(orders: Orders, known: Known): Orders {
  const { elsewhere, courses } = known
  const own = orders.filter(({ uuid }) => uuid)
  const clashing = clashingWith(elsewhere, orders, courses)
  const isRefusedRemainder = (order: DrugOrderRecord) =>
    hasStopped(order) && !changedBy(order) && clashing.includes(order)
  return orders
    .filter(order => !isSettled(order, own, known) && !isRefusedRemainder(order))
    .map(order => afterRunOut(order, [...elsewhere, ...own], courses))
    .filter(order => order !== undefined)
}

/**
 * The same for the ends that a save has just decided about: it goes on with what others have made of the drug, or it stops
 * an unsent order of which the server would refuse what is left, the days before or the stop of a revision that came late.
 */
export function withoutDecidedEnds(
  before: Orders,
  saved: Orders,
  after: Orders,
  { elsewhere, courses }: Known,
): Orders {
  const known = [...elsewhere, ...after.filter(({ uuid }) => uuid)]
  const revised = saved.filter(entry => !isStop(entry)).map(changedBy)
  const isRevoked = (order: DrugOrderRecord) => {
    const fate = hasStopped(order) ? fateOfChanged(order, known)?.uuid : undefined
    return fate && fate !== changedBy(order) && revised.includes(fate)
  }
  const stopped = saved.filter(isStop).flatMap(({ replaces }) => replaces ?? [])
  const isRemainder = (order: DrugOrderRecord) =>
    isStop(order) && !before.includes(order)
      ? before.some(old => !old.uuid && !isStop(old) && changedBy(old) === changedBy(order))
      : stopped.some(name => courses.hasName(order, name))
  const orders = after.filter(order => !isRevoked(order))
  const clashing = clashingWith(elsewhere, orders, courses)
  const isRefused = (order: DrugOrderRecord) =>
    clashing.includes(order) && !mayHaveArrived(order, [...elsewhere, ...before])
  return orders.filter(order => !isRefused(order) || !isRemainder(order))
}
