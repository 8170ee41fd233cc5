import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { SaveRefusal } from '../saveRefusal'
import { type DrugCourses, isSameDrugAtServer } from './drugCourses'
import { hasStopped, withoutIdleEnds } from './drugEnds'
import { changedBy, isNamed, isStop, namesItsOrder } from './drugOrderChanges'
import { latest, layDrugOrders, standingIn, targetOf, withLocalUuids } from './drugOrderMerge'
import { atPresentTimes } from './presentTimes'

type Orders = readonly DrugOrderRecord[]

/** A save of drug orders, and all that the patient was given before it and is given after it. */
interface Laid {
  readonly saved: Orders
  readonly before: Orders
  readonly after: Orders
  readonly courses: DrugCourses
}

const isNamedBy = (order: DrugOrderRecord, { replaces }: DrugOrderRecord) =>
  isNamed(order, replaces?.localUuid) && !isStop(order)

/** Whether an order that the save has brought would have the patient take a drug twice at a time. */
function bringsOverlap({ before, after, courses }: Laid): boolean {
  const present = atPresentTimes(after, courses)
  const standing = standingIn(present)
  const overlaps = (order: DrugOrderRecord) => standing.some(other => other !== order && courses.overlap(order, other))
  const brought = present.filter((_, at) => !before.some(order => order === after[at]))
  return brought.some(order => standing.includes(order) && overlaps(order))
}

/** Whether the patient would go on with a drug after its stop, by the stopped order or by one that the screen has not shown. */
function goesOn(stop: DrugOrderRecord, { before, saved, after, courses }: Laid): boolean {
  const target = targetOf(before, stop, courses)
  const fate = latest(after, target ?? before.find(order => isNamedBy(order, stop)))
  // Another window has moved the start since, so that the stop doesn't meet the order.
  if (fate && !target && !isStop(fate)) return true
  const isShown = (order: DrugOrderRecord) => order !== fate && stop.shown?.some(name => isNamed(order, name))
  const isSaved = (order: DrugOrderRecord) => saved.some(entry => !isStop(entry) && courses.isRepeatedBy(order, entry))
  const endsByThen = (order: DrugOrderRecord) => courses.endOf(order) <= Number(DateUtil.parse(stop.dateStopped))
  return standingIn(after).some(
    order => isSameDrugAtServer(order, stop) && !endsByThen(order) && !isSaved(order) && !isShown(order),
  )
}

/**
 * Whether the screen of a save has not shown what others did meanwhile: the patient would go on with a drug that it stops, or
 * it revises what is no longer taken.
 */
function isOvertaken(laid: Laid): boolean {
  const { before, saved, courses } = laid
  const standing = standingIn(before)
  return saved.some(entry => {
    if (entry.isRefused) return false
    if (isStop(entry)) return goesOn(entry, laid)
    const isDone = (order: DrugOrderRecord) => !courses.elsewhere.includes(order) && courses.isRepeatedBy(order, entry)
    if (!namesItsOrder(entry) || standing.some(isDone)) return false
    const target = targetOf(before, entry, courses)
    return target ? !standing.includes(target) || hasStopped(target) : !changedBy(entry)
  })
}

/**
 * A save also names the refills of other encounters that it puts off. One that has been sent since its screen read it is
 * revised; any other moves along by itself.
 */
function withRefillsOfOthers(saved: Orders, { elsewhere }: DrugCourses): Orders {
  return saved.flatMap(entry => {
    const refill = isStop(entry) ? undefined : elsewhere.find(order => isNamedBy(order, entry))
    if (!refill) return [entry]
    return refill.uuid ? [{ ...entry, action: 'REVISE', previousOrderUuid: refill.uuid, replaces: undefined }] : []
  })
}

/** The drug orders of an encounter after a save. Throws a `SaveRefusal` for what the patient would not take as it says. */
export function saveDrugOrders(stored: Orders, entries: Orders, courses: DrugCourses): Orders {
  const saved = withRefillsOfOthers(entries, courses)
  const next = withoutIdleEnds(layDrugOrders(stored, saved, courses), courses)
  const laid = { saved, before: courses.everywhere(stored), after: courses.everywhere(next), courses }
  if (isOvertaken(laid)) throw new SaveRefusal('orderHasEnded')
  // For how long a drug is taken counts from when it is given.
  const given = withLocalUuids(stored, next, courses)
  if (bringsOverlap({ ...laid, after: courses.everywhere(given) })) throw new SaveRefusal('overlappingDrugOrders')
  return given
}
