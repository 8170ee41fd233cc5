import type { DrugOrderRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import { generateUuid } from '../../util/uuid'
import { isStopped } from '../orders/drugs/savedOrders'
import { type DrugCourses, isSameDrugAtServer } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

export const successorOf = (orders: Orders, uuid: string | null | undefined) =>
  uuid ? orders.find(order => !order.voided && changedBy(order) === uuid) : undefined

/** The orders that nothing has ended, as far as these tell. */
export function standingIn(orders: Orders): DrugOrderRecord[] {
  const changed = new Set(orders.filter(({ voided }) => !voided).map(changedBy))
  const isChanged = ({ uuid }: DrugOrderRecord) => Boolean(uuid) && changed.has(uuid ?? undefined)
  return orders.filter(order => !order.voided && !isStopped(order) && !isStop(order) && !isChanged(order))
}

/** What has become of an order: itself, or its last revision, or its stop. */
export function latest(orders: Orders, order: DrugOrderRecord | undefined): DrugOrderRecord | undefined {
  const next = successorOf(orders, order?.uuid)
  return next ? latest(orders, next) : order
}

/** The order that an entry of a save is about. Only an entry that names none is matched by its drug and its days. */
export function targetOf(
  orders: Orders,
  entry: DrugOrderRecord,
  courses: DrugCourses,
  standing = standingIn(orders),
): DrugOrderRecord | undefined {
  const own = orders.filter(courses.isOwn)
  const [previous, name] = [changedBy(entry), entry.replaces]
  if (previous) return latest(own, orders.find(({ uuid }) => uuid === previous) ?? successorOf(own, previous))
  if (!name) return standing.find(order => courses.isOwn(order) && courses.areOneCourse(order, entry))
  const isNamed = (order: DrugOrderRecord) => !isStop(order) && courses.hasName(order, name)
  return latest(own, standing.find(isNamed) ?? orders.findLast(isNamed))
}

/**
 * The orders after one entry of a save. What the screen's own encounter has stopped needs no second stop, and its
 * revision is a new prescription. But a change of an order that others have ended must neither vanish nor give a drug
 * again: the server refuses it, and so it waits until somebody has settled it.
 */
function changed(
  orders: Orders,
  entry: DrugOrderRecord,
  target: DrugOrderRecord | undefined,
  courses: DrugCourses,
): Orders {
  const { replaces: _, isNotSent: __, isRefused, ...next } = entry
  // Whoever stops what the server refuses takes it back. Others have decided about the drug.
  if (isRefused && isStop(entry) && target && !target.uuid) return orders.filter(order => order !== target)
  if (!target && changedBy(next)) return [...orders, next]
  const isStanding = target && standingIn(orders).includes(target)
  if (target?.uuid && (isStanding || !isStop(target)))
    return [...orders, { ...next, action: isStop(next) ? 'DISCONTINUE' : 'REVISE', previousOrderUuid: target.uuid }]
  if (!target || !isStanding) {
    if (isStop(next)) return orders
    return [...orders, next.action === 'REVISE' ? { ...next, action: 'NEW', previousOrderUuid: null } : next]
  }
  // Withdrawing it would also take away the days on which it is taken.
  const shortened = isStop(next) && courses.cutShort(target, next.dateStopped)
  if (shortened) return orders.map(order => (order === target ? shortened : order))
  if (isStop(next) && !changedBy(target)) return orders.filter(order => order !== target)
  const { action, dateActivated, previousOrderUuid, localUuid } = target
  const asTarget = isStop(next) ? {} : { action, dateActivated }
  const replacement = { ...next, ...asTarget, previousOrderUuid, localUuid }
  // The server takes orders one by one. Two steps of a tapering dose may only fit in the order in which they were moved.
  return [...orders.filter(order => order !== target), replacement]
}

/**
 * Lays the drug orders of a save over those of its encounter. All entries speak of the orders as they stood before the
 * save. What stands already is left alone, also by the other entries, so that a repeated save changes nothing. A
 * prescription neither repeats nor corrects an order that another encounter has ended, nor does it correct what others have
 * ordered in this one.
 */
export function layDrugOrders(stored: Orders, saved: Orders, courses: DrugCourses): Orders {
  const standing = standingIn(courses.everywhere(stored)).filter(order => stored.includes(order))
  const twinOf = (entry: DrugOrderRecord) =>
    isStop(entry) ? undefined : standing.find(order => courses.isRepeatedBy(order, entry))
  const kept = saved.flatMap(entry => twinOf(entry) ?? [])
  const changes = saved
    .filter(entry => !twinOf(entry))
    .map(entry => ({ entry, target: targetOf(stored, entry, courses, standing) }))
  const isNamed = ({ entry }: (typeof changes)[number]) => isStop(entry) || entry.replaces || changedBy(entry)
  const named = changes.filter(isNamed).map(({ target }) => target)
  return changes.reduce<Orders>((list, change) => {
    const { entry, target } = change
    const isTaken = target && (kept.includes(target) || (!isNamed(change) && named.includes(target)))
    if (!isTaken) return changed(list, entry, target, courses)
    return isStop(entry) ? list : changed(list, { ...entry, previousOrderUuid: null }, undefined, courses)
  }, stored)
}

/**
 * Gives new orders the name by which the device knows them, and the moment at which they were given: as the server wants
 * it, not in the second in which an order of the drug has ended.
 */
export function withLocalUuids(before: Orders, after: Orders, courses: DrugCourses): Orders {
  const momentOf = (given: DrugOrderRecord) => {
    if (isStop(given)) return given.dateStopped
    const moment = courses.momentOfEntry(given)
    const isEnd = (order: DrugOrderRecord) =>
      order !== given && isSameDrugAtServer(order, given) && courses.endOf(order) === Number(moment)
    return after.some(isEnd) ? DateUtil.addSeconds(moment, 1) : moment
  }
  return after.map(order =>
    order.uuid || order.localUuid || before.includes(order)
      ? order
      : { ...order, localUuid: generateUuid(), dateActivated: order.dateActivated ?? momentOf(order) },
  )
}
