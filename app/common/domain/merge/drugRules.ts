import type { DrugOrderRecord } from '../../records/encounter'
import type { DrugCourses } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'
import { isMadeHere, latest, standingIn, targetOf } from './drugOrderMerge'

type Orders = readonly DrugOrderRecord[]

/** Whether one of the orders that `after` has gained would have the patient take a drug twice at a time. */
export function bringsOverlap(before: Orders, after: Orders, courses: DrugCourses): boolean {
  const standing = standingIn(after)
  return standing.some(
    order => !before.includes(order) && standing.some(other => other !== order && courses.overlap(order, other)),
  )
}

interface LaidSave {
  /** The drug orders of the encounter as they were stored, and as the save leaves them. */
  readonly before: Orders
  readonly after: Orders
  readonly saved: Orders
  /** Those of the patient's other encounters. */
  readonly elsewhere: Orders
  readonly courses: DrugCourses
}

/** Whether the patient would go on with a drug that the save stops. */
function goesOn(stop: DrugOrderRecord, { before, after, saved, elsewhere, courses }: LaidSave): boolean {
  const [known, now] = [
    [...elsewhere, ...before],
    [...elsewhere, ...after],
  ]
  const [uuid, name] = [changedBy(stop), stop.replaces]
  const unsent = known.find(order => !isStop(order) && name?.localUuid && order.localUuid === name.localUuid)
  const named = unsent ?? known.find(order => uuid && order.uuid === uuid)
  const fate = latest(now, named)
  // Of an order that has ended, the device may not know yet that a colleague has revised it.
  const isMissed = fate && !isStop(fate) && !fate.voided && now.includes(fate) && !targetOf(before, stop, courses)
  if (isMissed && unsent) return true
  const stood = standingIn(known).filter(order => order.uuid && order === named)
  const isOwn = (order: DrugOrderRecord) => saved.some(entry => !isStop(entry) && courses.isRepeatedBy(order, entry))
  const isGivenAnew = (order: DrugOrderRecord) =>
    courses.isGivenDespite(order, stop) && !isOwn(order) && !stood.some(each => courses.overlap(order, each))
  return standingIn(now).some(order => order === fate || isGivenAnew(order))
}

/** Whether the save revises what the patient no longer takes. */
function revisesEnded(entry: DrugOrderRecord, { before, elsewhere, courses }: LaidSave): boolean {
  const [known, uuid, name] = [[...elsewhere, ...before], changedBy(entry), entry.replaces]
  const standing = standingIn(known)
  if (standing.some(order => before.includes(order) && courses.isRepeatedBy(order, entry))) return false
  const unsent = name && before.find(order => !isStop(order) && courses.hasName(order, name))
  const named = unsent ?? known.find(order => uuid && order.uuid === uuid)
  if (!named) return Boolean(name) && !uuid
  const fate = latest(before.filter(isMadeHere), named)
  return !fate || !standing.includes(fate)
}

/**
 * Is the save overtaken? Laid over all that the device knows, it would leave the patient with a drug that it stops, or it
 * revises what is no longer taken. Then its screen has not shown what others did meanwhile.
 */
export const isOvertaken = (save: LaidSave): boolean =>
  save.saved.some(entry => {
    if (entry.uuid || entry.isRefused) return false
    if (isStop(entry)) return goesOn(entry, save)
    return Boolean(entry.replaces || changedBy(entry)) && revisesEnded(entry, save)
  })
