import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { SaveRefusal } from '../saveRefusal'
import type { DrugCourses } from './drugCourses'
import { withoutIdleEnds } from './drugEnds'
import { changedBy, isStop, namesItsOrder } from './drugOrderChanges'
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
  Boolean(replaces?.localUuid) && order.localUuid === replaces?.localUuid && !isStop(order)

/** Whether an order that the save has brought would have the patient take a drug twice at a time. */
function bringsOverlap({ before, after, courses }: Laid): boolean {
  const present = atPresentTimes(after, courses)
  const standing = standingIn(present)
  const overlaps = (order: DrugOrderRecord) => standing.some(other => other !== order && courses.overlap(order, other))
  const brought = present.filter((_, at) => !before.some(order => order === after[at]))
  return brought.some(order => standing.includes(order) && overlaps(order))
}

/** Whether the patient goes on with a drug, or is given it anew, that `stop` was to end. */
function goesOn(stop: DrugOrderRecord, stopped: DrugOrderRecord | undefined, laid: Laid): boolean {
  const { before, saved, after, courses } = laid
  const fate = latest(after, stopped)
  const stood = stopped?.uuid && standingIn(before).includes(stopped) ? stopped : undefined
  const isAnew = (order: DrugOrderRecord) =>
    courses.isGivenDespite(order, stop) && !(stood && courses.overlap(order, stood))
  const isSaved = (order: DrugOrderRecord) => saved.some(entry => !isStop(entry) && courses.isRepeatedBy(order, entry))
  const endsByThen = (order: DrugOrderRecord) => courses.endOf(order) <= Number(DateUtil.parse(stop.dateStopped))
  return standingIn(after).some(order => ((order === fate && !endsByThen(order)) || isAnew(order)) && !isSaved(order))
}

/**
 * Whether the screen of a save has not shown what others did meanwhile: laid over all that the device knows, the save would
 * leave the patient with a drug that it stops, or it revises what is no longer taken.
 */
function isOvertaken(laid: Laid): boolean {
  const { before, saved, after, courses } = laid
  const standing = standingIn(before)
  return saved.some(entry => {
    if (entry.isRefused) return false
    const target = namesItsOrder(entry) ? targetOf(before, entry, courses) : undefined
    if (isStop(entry)) {
      // Another window may have moved the start, so that the stop has not met the order.
      const fate = target
        ? undefined
        : latest(
            after,
            before.find(order => isNamedBy(order, entry)),
          )
      return (fate !== undefined && !isStop(fate)) || goesOn(entry, target, laid)
    }
    const isDone = (order: DrugOrderRecord) => !courses.elsewhere.includes(order) && courses.isRepeatedBy(order, entry)
    if (!namesItsOrder(entry) || standing.some(isDone)) return false
    return target ? !standing.includes(target) : !changedBy(entry)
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
  const own = withoutIdleEnds(layDrugOrders(stored, saved, courses), courses)
  const laid = { saved, before: courses.everywhere(stored), after: courses.everywhere(own), courses }
  if (isOvertaken(laid)) throw new SaveRefusal('orderHasEnded')
  if (bringsOverlap(laid)) throw new SaveRefusal('overlappingDrugOrders')
  return withLocalUuids(stored, own, courses)
}
