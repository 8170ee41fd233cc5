import type { DrugOrderRecord } from '../../../records/encounter'
import { generateUuid } from '../../../util/uuid'
import { overAfter } from '../../orders/drugs/drugTimes'
import { isStopped } from '../../orders/drugs/savedOrders'
import { type DrugCourses, isSameDrugAtServer } from './drugCourses'
import { afterItsOrder, changedBy, isStop, namesItsOrder } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

export const changeOf = (orders: Orders, uuid: string | null | undefined) =>
  uuid ? orders.find(order => !order.voided && changedBy(order) === uuid) : undefined

/** The orders that nothing has ended, as far as these tell. */
export function standingIn(orders: Orders): DrugOrderRecord[] {
  const changed = new Set(orders.filter(({ voided }) => !voided).map(changedBy))
  const isChanged = ({ uuid }: DrugOrderRecord) => Boolean(uuid) && changed.has(uuid ?? undefined)
  return orders.filter(order => !order.voided && !isStopped(order) && !isStop(order) && !isChanged(order))
}

/** What has become of an order: itself, or its last revision, or its stop. */
export function latest(orders: Orders, order: DrugOrderRecord | undefined): DrugOrderRecord | undefined {
  const next = changeOf(orders, order?.uuid)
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
  if (previous) return latest(own, orders.find(({ uuid }) => uuid === previous) ?? changeOf(own, previous))
  if (!name) return standing.find(order => courses.isOwn(order) && courses.areOneCourse(order, entry))
  const isNamed = (order: DrugOrderRecord) => !isStop(order) && courses.hasName(order, name)
  return latest(own, standing.find(isNamed) ?? orders.findLast(isNamed))
}

/** What a save says of an order, without what it says only to the device. */
const toStore = ({
  replaces: _,
  isNotSent: __,
  isRefused: ___,
  shown: ____,
  ...order
}: DrugOrderRecord): DrugOrderRecord => order

const withoutOrder = (orders: Orders, gone: DrugOrderRecord) => orders.filter(order => order !== gone)

/**
 * The orders after the stop of `target`. What the server doesn't know yet is taken back; of what it has, the stop is kept
 * even if others have changed it: the server refuses that, and so it waits until somebody has settled it.
 */
function afterStop(
  orders: Orders,
  entry: DrugOrderRecord,
  target: DrugOrderRecord | undefined,
  courses: DrugCourses,
): Orders {
  const stop = toStore(entry)
  if (!target) return changedBy(stop) ? [...orders, stop] : orders
  // Others have decided about the drug.
  if (entry.isRefused && !target.uuid) return withoutOrder(orders, target)
  if (isStop(target)) return orders
  if (target.uuid) return [...orders, { ...stop, previousOrderUuid: target.uuid }]
  // Withdrawing it would also take away the time for which it was taken.
  const shortened = courses.cutShort(target, stop)
  if (shortened) return orders.map(order => (order === target ? shortened : order))
  const { previousOrderUuid, localUuid } = target
  const others = withoutOrder(orders, target)
  return changedBy(target) ? [...others, { ...stop, previousOrderUuid, localUuid }] : others
}

/** The orders after a prescription that takes the place of `target`: of one that is stopped or unknown, as a new one. */
function afterPrescription(orders: Orders, entry: DrugOrderRecord, target: DrugOrderRecord | undefined): Orders {
  const next = toStore(entry)
  if (!target && changedBy(next)) return [...orders, next]
  if (!target || isStop(target))
    return [...orders, next.action === 'REVISE' ? { ...next, action: 'NEW', previousOrderUuid: null } : next]
  if (target.uuid) return [...orders, { ...next, action: 'REVISE', previousOrderUuid: target.uuid }]
  const { action, dateActivated, previousOrderUuid, localUuid } = target
  // The server takes orders one by one. Two steps of a tapering dose may only fit in the order in which they were moved.
  return [...withoutOrder(orders, target), { ...next, action, dateActivated, previousOrderUuid, localUuid }]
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
  const isOutright = ({ entry }: (typeof changes)[number]) => isStop(entry) || namesItsOrder(entry)
  const named = changes.filter(isOutright).map(({ target }) => target)
  return changes.reduce<Orders>((list, change) => {
    const { entry, target } = change
    const isTaken = target && (kept.includes(target) || (!isOutright(change) && named.includes(target)))
    if (isStop(entry)) return isTaken ? list : afterStop(list, entry, target, courses)
    return isTaken
      ? afterPrescription(list, { ...entry, previousOrderUuid: null }, undefined)
      : afterPrescription(list, entry, target)
  }, stored)
}

/**
 * Gives new orders the name by which the device knows them, and the moment at which they were given: as the server wants
 * it, not in the second in which an order of the drug has ended.
 */
export function withLocalUuids(before: Orders, after: Orders, courses: DrugCourses): Orders {
  const all = courses.everywhere(after)
  const momentOf = (given: DrugOrderRecord) => {
    if (isStop(given)) return given.dateStopped
    const moment = courses.momentOfEntry(given)
    const isEnd = (order: DrugOrderRecord) =>
      order !== given && isSameDrugAtServer(order, given) && courses.endOf(order) === Number(moment)
    return all.some(isEnd) ? overAfter(moment) : moment
  }
  const named = (order: DrugOrderRecord) =>
    before.includes(order) || (order.localUuid && order.dateActivated)
      ? order
      : {
          ...order,
          localUuid: order.localUuid ?? generateUuid(),
          dateActivated: order.dateActivated ?? momentOf(order),
        }
  const changed = (order: DrugOrderRecord) => all.find(({ uuid }) => uuid && uuid === changedBy(order))
  return after.map(order => (order.uuid ? order : afterItsOrder(named(order), changed(order))))
}
