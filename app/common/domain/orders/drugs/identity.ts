import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'

const same = (a: unknown, b: unknown) => Boolean(a) && a === b
const nameOf = (line: Line) => line.getDisplayName()?.toLowerCase()

/**
 * Whether two lines are one drug to the person who reads them. A drug without a form is named "ORS" when it is chosen and
 * "ORS ()" when it is read back, so names alone won't do.
 */
export const readsAsSameDrug = (a: Line, b: Line): boolean =>
  same(a.drug?.uuid, b.drug?.uuid) || same(nameOf(a), nameOf(b))

const scheduledSecond = ({ savedOrder }: Line) =>
  Math.floor(Number(DateUtil.parse(savedOrder?.scheduledDate as DateValue)) / 1000)

/** Whether two lines were read from one saved order, even if a push gave it its `uuid` between the two readings. */
export function isSameOrder(a: Line, b: Line): boolean {
  if (a === b || same(a.uuid, b.uuid)) return true
  if (a.savedOrder?.localUuid !== b.savedOrder?.localUuid) return false
  return (
    Boolean(a.isNotSent || b.isNotSent) &&
    same(a.encounterUuid, b.encounterUuid) &&
    readsAsSameDrug(a, b) &&
    scheduledSecond(a) === scheduledSecond(b)
  )
}

/** Whether a line that is not saved yet takes the place of a saved order. */
export const revises = (line: Line, saved: Line): boolean =>
  same(line.previousOrderUuid, saved.uuid) || Boolean(line.replaces && isSameOrder(line.replaces, saved))
