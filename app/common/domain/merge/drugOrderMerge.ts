import type { DrugOrderRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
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

const successorOf = (orders: Orders, uuid: string | null | undefined) =>
  uuid ? orders.find(order => !order.voided && changedBy(order) === uuid) : undefined

/** The orders that nothing has ended, as far as they and those of other encounters tell. */
function standingIn(orders: Orders, elsewhere: Orders = []): DrugOrderRecord[] {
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
function targetOf(
  orders: Orders,
  entry: DrugOrderRecord,
  courses: DrugCourses,
  { isConfirmed = false, standing = standingIn(orders) } = {},
): DrugOrderRecord | undefined {
  const [previous, name] = [changedBy(entry), entry.replaces]
  // Another device may have changed the same order, and the server has taken that.
  const unsent = name?.localUuid && orders.find(order => !order.uuid && courses.hasName(order, name))
  if (unsent) return unsent
  if (previous) return latest(orders, orders.find(({ uuid }) => uuid === previous) ?? successorOf(orders, previous))
  if (!name)
    return standing.find(order => (isStop(entry) ? isSameDrug(order, entry) : courses.areOneCourse(order, entry)))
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
  }: { readonly posted?: Orders; readonly known?: Orders; readonly elsewhere?: Orders } = {},
): Orders {
  const changedThere = posted?.flatMap(order => (order.uuid ? [] : (changedBy(order) ?? [])))
  const isOwn = (entry: DrugOrderRecord) =>
    !changedThere || entry.replaces || changedThere.includes(changedBy(entry) ?? '')
  const orders = [...stored, ...saved.filter(({ uuid }) => uuid && !stored.some(order => order.uuid === uuid))]
  const standing = standingIn(orders, elsewhere)
  const how = { courses, isConfirmed: Boolean(posted), standing }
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

/** Whether one of the orders that `after` has gained would have the patient take a drug twice at a time. */
export function bringsOverlap(before: Orders, after: Orders, courses: DrugCourses): boolean {
  const standing = standingIn(after)
  return standing.some(
    order => !before.includes(order) && standing.some(other => other !== order && courses.overlap(order, other)),
  )
}

/** Whether a save prescribes what another device has given in the same encounter: its screen has not shown that. */
export function missesOtherDevice(before: Orders, saved: Orders, elsewhere: Orders, courses: DrugCourses): boolean {
  const given = standingIn(before, elsewhere).filter(order => !isMadeHere(order))
  const isNew = (entry: DrugOrderRecord) => !entry.uuid && !isStop(entry) && !changedBy(entry) && !entry.replaces
  return saved
    .filter(isNew)
    .some(entry => given.some(order => courses.overlap(order, entry) && !courses.isRepeatedBy(order, entry)))
}

/**
 * Whether a save changes an unsent order that another window has ended or moved meanwhile: it revises what is no longer
 * taken, or it stops what is no longer there under its name, while the drug is still taken.
 */
export function missesGoneOrder(
  before: Orders,
  saved: Orders,
  after: Orders,
  elsewhere: Orders,
  courses: DrugCourses,
): boolean {
  const isUntouched = (order: DrugOrderRecord) => before.includes(order)
  // Of an order that has ended, the device may not know yet that a colleague has revised it.
  const mayGoOn = (order: DrugOrderRecord) => {
    const fate = latest([...elsewhere, ...after], order)
    return fate && !isStop(fate) && !fate.voided
  }
  return saved
    .filter(entry => entry.replaces && !changedBy(entry))
    .some(entry => {
      const target = targetOf(before, entry, courses)
      if (isStop(entry))
        return !target && after.some(order => isUntouched(order) && isSameDrug(order, entry) && mayGoOn(order))
      const isStanding = target && standingIn(before).includes(target)
      return !isStanding && !standingIn(after).some(order => isUntouched(order) && courses.isRepeatedBy(order, entry))
    })
}

/**
 * Whether a save changes an order of its own encounter that another encounter has changed already: it revises the order,
 * or it stops it while the drug goes on.
 */
export function missesChangedOrder(before: Orders, saved: Orders, elsewhere: Orders, courses: DrugCourses): boolean {
  return saved.some(entry => {
    const isChange = !entry.uuid && (isStop(entry) || changedBy(entry) || entry.replaces)
    const target = isChange ? targetOf(before, entry, courses) : undefined
    // An entry that names no unsent order speaks of the one that the server has.
    const uuid = target?.uuid ?? (entry.replaces ? undefined : changedBy(entry))
    const fate = latest(elsewhere, successorOf(elsewhere, uuid))
    if (isStop(entry)) return fate && standingIn(elsewhere).includes(fate)
    return fate || (target && changedBy(entry) && !standingIn(before).includes(target))
  })
}

/**
 * Whether a save stops an order while others give the drug anew, or beside one that was not sent: its screen has not
 * shown that, and the patient would go on taking it.
 */
export function missesNewCourse(before: Orders, saved: Orders, elsewhere: Orders, courses: DrugCourses): boolean {
  return saved.some(entry => {
    // What is said of a refused stop takes it back.
    if (!isStop(entry) || entry.isRefused) return false
    const standing = standingIn([...elsewhere, ...before])
    const target = targetOf(before, entry, courses) ?? (changedBy(entry) && targetOf(elsewhere, entry, courses))
    const isInTime = (order: DrugOrderRecord) =>
      target && standing.includes(target) && (order === target || (target.uuid && courses.overlap(order, target)))
    const isOwn = (order: DrugOrderRecord) => saved.some(other => !isStop(other) && courses.isRepeatedBy(order, other))
    return standing.some(order => courses.isGivenDespite(order, entry) && !isInTime(order) && !isOwn(order))
  })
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
export const hasStopped = (order: DrugOrderRecord) => isStop(order) || Boolean(order.isCutShort && isOver(order))

/**
 * Whether an unsent order that ends a drug has nothing left to say, because the drug has been stopped already. But a stop
 * stays as long as another encounter gives the drug again for the time that was to be without it.
 */
export function isSettled(
  order: DrugOrderRecord,
  {
    elsewhere,
    own = [],
    courses,
  }: { readonly elsewhere: Orders; readonly own?: Orders; readonly courses: DrugCourses },
): boolean {
  const all = [...elsewhere, ...own]
  const fate = hasStopped(order) ? fateOfChanged(order, all) : undefined
  if (!fate?.uuid) return false
  const isGivenAgain = (other: DrugOrderRecord) =>
    elsewhere.includes(other) && !isOver(other) && courses.overlap({ ...order, action: 'NEW' }, other)
  if (isStop(order) && standingIn(all).some(isGivenAgain)) return false
  return isStop(fate) || Boolean(fate.voided)
}

/** Leaves out the waiting ends of drugs that others have revised meanwhile, and with which this save goes on. */
export function withoutRevoked(orders: Orders, saved: Orders, elsewhere: Orders): Orders {
  const known = [...elsewhere, ...orders.filter(({ uuid }) => uuid)]
  const revised = saved.filter(entry => !isStop(entry)).map(changedBy)
  return orders.filter(order => {
    const fate = hasStopped(order) ? fateOfChanged(order, known)?.uuid : undefined
    return !fate || fate === changedBy(order) || !revised.includes(fate)
  })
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
export function afterRunOut(order: DrugOrderRecord, known: Orders, courses: DrugCourses): DrugOrderRecord | undefined {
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

/** Whether `after` has gained the revision or stop of an order that another encounter has revised or stopped. */
export const bringsChangeOfEnded = (before: Orders, after: Orders, elsewhere: Orders, courses: DrugCourses): boolean =>
  after.some(
    order =>
      changesEnded(order, elsewhere) &&
      !isSettled(order, { elsewhere, courses }) &&
      !before.some(old => changedBy(old) === changedBy(order)),
  )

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
 * Leaves out what a save has left of unsent orders that it stops, where the server would refuse that because of others:
 * the days before the stop, or the stop of a revision that came too late.
 */
export function withoutRefusedRemains(
  before: Orders,
  saved: Orders,
  after: Orders,
  elsewhere: Orders,
  courses: DrugCourses,
): Orders {
  const stopped = saved.filter(isStop).flatMap(({ replaces }) => replaces ?? [])
  const isRemainder = (order: DrugOrderRecord) =>
    isStop(order) && !before.includes(order)
      ? before.some(old => !old.uuid && !isStop(old) && changedBy(old) === changedBy(order))
      : stopped.some(name => courses.hasName(order, name))
  const known = [...elsewhere, ...before]
  const clashing = clashingWith(elsewhere, after, courses)
  return after.filter(order => !clashing.includes(order) || !isRemainder(order) || mayHaveArrived(order, known))
}

/**
 * Gives new orders the name by which the device knows them, and the moment at which they were given: as the server wants
 * it, not in the second in which an order of the drug has ended.
 */
export function withLocalUuids(before: Orders, after: Orders, courses: DrugCourses): Orders {
  const ends = after.map(order => ({ order, end: courses.endOf(order) }))
  const momentOf = (given: DrugOrderRecord) => {
    if (isStop(given)) return given.dateStopped
    const moment = courses.momentOfEntry()
    const isTouched = ends.some(
      ({ order, end }) => order !== given && isSameDrug(order, given) && end === Number(moment),
    )
    return isTouched ? DateUtil.addSeconds(moment, 1) : moment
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
