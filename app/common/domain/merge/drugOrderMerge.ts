import type { DrugOrderRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import { generateUuid } from '../../util/uuid'
import { isStopped } from '../orders/drugs/savedOrders'
import { type DrugCourses, isSameDrug } from './drugCourses'
import { changedBy, isStop, stopOf } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

/** What another device, or the online client, has ordered in the same encounter bears no name of this device. */
export const isMadeHere = ({ uuid, localUuid }: DrugOrderRecord) => Boolean(!uuid || localUuid)

/** Two orders that this device has named differently are two, however alike. */
const areNamedApart = ({ localUuid }: DrugOrderRecord, other: DrugOrderRecord) =>
  Boolean(localUuid && other.localUuid && localUuid !== other.localUuid)

export const successorOf = (orders: Orders, uuid: string | null | undefined) =>
  uuid ? orders.find(order => !order.voided && changedBy(order) === uuid) : undefined

/** The orders that nothing has ended, as far as they and those of other encounters tell. */
export function standingIn(orders: Orders, elsewhere: Orders = []): DrugOrderRecord[] {
  const known = [...orders, ...elsewhere]
  return orders.filter(order => !order.voided && !isStopped(order) && !isStop(order) && !successorOf(known, order.uuid))
}

/** What has become of an order: itself, or its last revision, or its stop. */
export function latest(orders: Orders, order: DrugOrderRecord | undefined): DrugOrderRecord | undefined {
  const next = successorOf(orders, order?.uuid)
  return next ? latest(orders, next) : order
}

/**
 * The order that an entry of a save is about. Only an entry that names none is matched by its drug and its days. One that
 * was confirmed to the person doesn't follow its order to what others have made of it since.
 */
export function targetOf(
  orders: Orders,
  entry: DrugOrderRecord,
  courses: DrugCourses,
  { isConfirmed = false, others = [] as Orders, standing = standingIn(orders) } = {},
): DrugOrderRecord | undefined {
  const own = orders.filter(order => !others.includes(order))
  const [previous, name] = [changedBy(entry), entry.replaces]
  // Another device may have changed the same order, and the server has taken that.
  const unsent = name?.localUuid && orders.find(order => !order.uuid && courses.hasName(order, name))
  if (unsent) return unsent
  if (previous) return latest(own, orders.find(({ uuid }) => uuid === previous) ?? successorOf(own, previous))
  if (!name) {
    const isMeant = (order: DrugOrderRecord) =>
      isStop(entry) ? isSameDrug(order, entry) : !others.includes(order) && courses.areOneCourse(order, entry)
    return standing.find(isMeant)
  }
  const isNamed = (order: DrugOrderRecord) => !isStop(order) && courses.hasName(order, name)
  const named = standing.find(isNamed) ?? orders.findLast(isNamed)
  return isConfirmed ? named : latest(orders, named)
}

/**
 * The orders after one entry of a save. What the screen's own encounter has stopped needs no second stop, and its
 * revision is a new prescription. But a change of an order that others have ended must neither vanish nor give a drug
 * again, nor must one that was `confirmed` before the order ended: the server refuses it, and so it waits until somebody
 * has settled it.
 */
function changed(
  orders: Orders,
  entry: DrugOrderRecord,
  target: DrugOrderRecord | undefined,
  { courses, isConfirmed }: { readonly courses: DrugCourses; readonly isConfirmed: boolean },
): Orders {
  const { replaces: _, isNotSent: __, isRefused: ___, ...next } = entry
  if (!target && changedBy(next)) return [...orders, next]
  const isStanding = target && standingIn(orders).includes(target)
  if (target?.uuid && (isStanding || isConfirmed || !isStop(target)))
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
 * confirmed save was told to the person as saved, and is laid over what the server has answered since to what was
 * `posted`. It changes only that: what another device has ordered or changed is left to the person. It repeats none of
 * the orders that the device has `known` beside it. A prescription neither repeats nor corrects an order that another
 * encounter, `elsewhere`, has ended.
 */
export function layDrugOrders(
  stored: Orders,
  saved: Orders,
  courses: DrugCourses,
  {
    posted,
    known = [],
    elsewhere,
    others,
  }: { readonly posted?: Orders; readonly known?: Orders; readonly elsewhere?: Orders; readonly others?: Orders } = {},
): Orders {
  const changedThere = posted?.flatMap(order => (order.uuid ? [] : (changedBy(order) ?? [])))
  const isOwn = (entry: DrugOrderRecord) =>
    !changedThere || entry.replaces || changedThere.includes(changedBy(entry) ?? '')
  const orders = [...stored, ...saved.filter(({ uuid }) => uuid && !stored.some(order => order.uuid === uuid))]
  const standing = standingIn(orders, elsewhere)
  const how = { courses, isConfirmed: Boolean(posted), others, standing }
  const isKnown = (order: DrugOrderRecord) => known.some(({ uuid }) => uuid && uuid === order.uuid)
  const twinOf = (entry: DrugOrderRecord) =>
    isStop(entry)
      ? undefined
      : standing.find(order => courses.isRepeatedBy(order, entry) && !isKnown(order) && !areNamedApart(order, entry))
  const entries = saved.filter(({ uuid }) => !uuid)
  const kept = entries.flatMap(entry => twinOf(entry) ?? [])
  const changes = entries
    .filter(entry => !twinOf(entry))
    .map(entry => ({ entry, target: isOwn(entry) ? targetOf(orders, entry, courses, how) : undefined }))
  const isNamed = ({ entry }: (typeof changes)[number]) => isStop(entry) || entry.replaces || changedBy(entry)
  const named = changes.filter(isNamed).map(({ target }) => target)
  return changes.reduce<Orders>((list, change) => {
    const { entry, target } = change
    const isTaken = target && (kept.includes(target) || (!isNamed(change) && named.includes(target)))
    if (!isTaken) return changed(list, entry, target, how)
    return isStop(entry) ? list : changed(list, { ...entry, previousOrderUuid: null }, undefined, how)
  }, orders)
}

/**
 * Gives new orders the name by which the device knows them, and the moment at which they were given: as the server wants
 * it, not in the second in which an order of the drug has ended.
 */
export function withLocalUuids(before: Orders, after: Orders, courses: DrugCourses): Orders {
  const momentOf = (given: DrugOrderRecord) => {
    if (isStop(given)) return given.dateStopped
    const moment = courses.momentOfEntry()
    const isEnd = (order: DrugOrderRecord) =>
      order !== given && isSameDrug(order, given) && courses.endOf(order) === Number(moment)
    return after.some(isEnd) ? DateUtil.addSeconds(moment, 1) : moment
  }
  return after.map(order =>
    order.uuid || order.localUuid || before.includes(order)
      ? order
      : { ...order, localUuid: generateUuid(), dateActivated: order.dateActivated ?? momentOf(order) },
  )
}

/** Gives the orders as the server has them the names by which the device knows them, or `posted` them. */
export function withKnownNames(orders: Orders, known: Orders, courses: DrugCourses, posted: Orders = []): Orders {
  const names = new Map(known.map(({ uuid, localUuid }) => [uuid, localUuid]))
  for (const sent of posted) {
    const isAnswer = (order: DrugOrderRecord) =>
      !names.has(order.uuid) &&
      changedBy(order) === changedBy(sent) &&
      (changedBy(sent) || courses.startTogether(order, sent))
    const answer = sent.uuid || isStop(sent) ? undefined : orders.findLast(isAnswer)
    if (answer) names.set(answer.uuid, sent.localUuid)
  }
  return orders.map(order => {
    const localUuid = names.get(order.uuid)
    return localUuid ? { ...order, localUuid } : order
  })
}

const isUnsentPrescription = (order: DrugOrderRecord) => !order.uuid && !changedBy(order)

/** What takes back posted prescriptions, whatever the server has called them. */
export const stopsFor = (posted: Orders): Orders =>
  posted.filter(isUnsentPrescription).map(order => stopOf(order, { scheduledDate: null, autoExpireDate: null }))

/**
 * What was saved since a post, as entries of one save: `gone` no longer stand as they were posted, and `added` stand
 * now. What corrects a posted prescription names it; a posted revision is found by the order that it revises.
 */
export function changesSince(gone: Orders, added: Orders): Orders {
  const prescriptions = gone.filter(isUnsentPrescription)
  const correctedBy = ({ localUuid }: DrugOrderRecord) =>
    prescriptions.find(order => localUuid && order.localUuid === localUuid)
  const entries = added.map(order => (changedBy(order) ? order : { ...order, replaces: correctedBy(order) }))
  const withdrawn = prescriptions.filter(order => !entries.some(({ replaces }) => replaces === order))
  return [...stopsFor(withdrawn), ...entries]
}
