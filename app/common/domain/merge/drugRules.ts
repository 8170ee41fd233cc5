import type { DrugOrderRecord } from '../../records/encounter'
import { withoutSettledEnds } from './drugEnds'
import { changedBy, isStop } from './drugOrderChanges'
import { isMadeHere, type Known, latest, layDrugOrders, standingIn, targetOf, withLocalUuids } from './drugOrderMerge'
import { SaveRefusal } from './saveRefusal'

type Orders = readonly DrugOrderRecord[]

/** The drug orders of an encounter as they were stored, as a save names them, and as it leaves them. */
interface Laid {
  readonly before: Orders
  readonly saved: Orders
  readonly after: Orders
}

const isNamedBy = (order: DrugOrderRecord, { replaces }: DrugOrderRecord) =>
  Boolean(replaces?.localUuid) && order.localUuid === replaces?.localUuid && !isStop(order)

/** Whether an order that the save has brought would have the patient take a drug twice at a time. */
function bringsOverlap({ before, after }: Laid, { elsewhere, courses }: Known): boolean {
  const standing = standingIn([...elsewhere, ...after])
  const isNew = (order: DrugOrderRecord) => !elsewhere.includes(order) && !before.includes(order)
  return standing.some(
    order => isNew(order) && standing.some(other => other !== order && courses.overlap(order, other)),
  )
}

/** Whether the patient goes on with a drug, or is given it anew, that `stop` was to end. */
function goesOn(stop: DrugOrderRecord, stopped: DrugOrderRecord | undefined, laid: Laid, known: Known): boolean {
  const { courses, elsewhere } = known
  const now = [...elsewhere, ...laid.after]
  const fate = latest(now, stopped)
  const stood = stopped?.uuid && standingIn([...elsewhere, ...laid.before]).includes(stopped) ? stopped : undefined
  const isAnew = (order: DrugOrderRecord) =>
    courses.isGivenDespite(order, stop) && !(stood && courses.overlap(order, stood))
  const isSaved = (order: DrugOrderRecord) =>
    laid.saved.some(entry => !isStop(entry) && courses.isRepeatedBy(order, entry))
  return standingIn(now).some(order => (order === fate || isAnew(order)) && !isSaved(order))
}

/**
 * Is the save overtaken? Laid over all that the device knows, it would leave the patient with a drug that it stops, or it
 * revises what is no longer taken. Then its screen has not shown what others did meanwhile.
 */
function isOvertaken(laid: Laid, known: Known): boolean {
  const { courses, elsewhere } = known
  const { before, saved, after } = laid
  const all = [...elsewhere, ...before]
  const [standing, others] = [standingIn(all), [...elsewhere, ...before.filter(order => !isMadeHere(order))]]
  return saved.some(entry => {
    if (entry.uuid || entry.isRefused) return false
    const isNamed = entry.replaces || changedBy(entry)
    const target = isNamed ? targetOf(all, entry, courses, { others }) : undefined
    if (isStop(entry)) {
      // Another window may have moved the start, so that the stop has not met the order.
      const missed = target ? undefined : all.find(order => isNamedBy(order, entry))
      const fate = latest([...elsewhere, ...after], missed)
      return (fate !== undefined && !isStop(fate)) || goesOn(entry, target, laid, known)
    }
    if (!isNamed || standing.some(order => before.includes(order) && courses.isRepeatedBy(order, entry))) return false
    return target ? !standing.includes(target) : !changedBy(entry)
  })
}

/** The drug orders of an encounter after a save. Throws a `SaveRefusal` for what the patient would not take as it says. */
export function saveDrugOrders(before: Orders, saved: Orders, known: Known): Orders {
  const after = withoutSettledEnds(layDrugOrders(before, saved, known), known)
  const laid = { before, saved, after }
  if (isOvertaken(laid, known)) throw new SaveRefusal('orderHasEnded')
  if (bringsOverlap(laid, known)) throw new SaveRefusal('overlappingDrugOrders')
  return withLocalUuids(before, after, known.courses)
}
