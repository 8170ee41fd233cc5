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

/**
 * Is the save overtaken? Laid over all that the device knows, it would leave the patient with a drug that it stops, or it
 * revises what is no longer taken. Then its screen has not shown what others did meanwhile.
 */
export function isOvertaken({ before, after, saved, elsewhere, courses }: LaidSave): boolean {
  const [known, now] = [[...elsewhere, ...before], standingIn([...elsewhere, ...after])]
  const others = [...elsewhere, ...before.filter(order => !isMadeHere(order))]
  const standing = standingIn(known)
  const isRepeated = (order: DrugOrderRecord) =>
    saved.some(entry => !isStop(entry) && courses.isRepeatedBy(order, entry))

  const goesOn = (stop: DrugOrderRecord, stopped: DrugOrderRecord | undefined) => {
    const fate = latest([...elsewhere, ...after], stopped)
    const stood = stopped?.uuid && standing.includes(stopped) ? stopped : undefined
    const isGivenAnew = (order: DrugOrderRecord) =>
      courses.isGivenDespite(order, stop) && !isRepeated(order) && !(stood && courses.overlap(order, stood))
    return now.some(order => order === fate || isGivenAnew(order))
  }
  return saved.some(entry => {
    if (entry.uuid || entry.isRefused) return false
    const isNamed = entry.replaces || changedBy(entry)
    const target = isNamed ? targetOf(known, entry, courses, { others }) : undefined
    if (isStop(entry)) return goesOn(entry, target)
    if (!isNamed || standing.some(order => before.includes(order) && courses.isRepeatedBy(order, entry))) return false
    return target ? !standing.includes(target) : !changedBy(entry)
  })
}
