import { DateUtil } from '../../../util/dates/dateUtil'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { isSameOrder, readsAsSameDrug, revises } from './identity'

const { addSeconds, isSameDate, subtractSeconds } = DateUtil

const collide = (a: Line, b: Line) => readsAsSameDrug(a, b) && a.overlappingScheduledWith(b)

/** The line ends on the day on which the other order starts. */
function endBefore(line: Line, other: Line): void {
  if (!isSameDate(other.effectiveStartDate, line.effectiveStopDate)) return
  if (isSameDate(other.effectiveStopDate, line.effectiveStartDate)) return
  if (!line.previousOrderUuid || line.previousOrderDurationInDays === line.durationInDays)
    line.effectiveStopDate = subtractSeconds(other.effectiveStartDate, 1)
  if (line.previousOrderUuid || isSameDate(line.effectiveStartDate, line.encounterDate))
    line.autoExpireDate = line.effectiveStopDate
}

/** The line starts on the day on which the other order ends, and that day has a second left. */
function startAfter(line: Line, other: Line, isSaved: boolean): void {
  const [start, stop] = [line.effectiveStartDate, other.effectiveStopDate]
  if (!isSameDate(stop, start) || !isSameDate(addSeconds(stop, 1), start)) return
  if (!isSaved) other.effectiveStopDate = subtractSeconds(stop, 1)
  line.effectiveStartDate = addSeconds(other.effectiveStopDate, 1)
}

/** An order without a scheduled date starts with its encounter. */
const startsWithEncounter = ({ effectiveStartDate: start, encounterDate }: Line) =>
  isSameDate(start, encounterDate) && isSameDate(start, DateUtil.now()) && Number(start) <= Number(encounterDate)

/** The orders of its drug that a line collides with. */
const collisions = (line: Line, saved: readonly Line[], unsaved: readonly Line[]): Line[] =>
  [
    ...saved.filter(order => !revises(line, order)),
    ...unsaved.filter(other => other !== line && !other.isBeingEdited && other.include !== false),
  ].filter(other => collide(other, line))

/**
 * Moves the line, and unsaved ones, apart from orders of the drug that they only touch on one day, to the second. Settles
 * the line's scheduled date.
 */
export function setEffectiveDates(line: Line, saved: readonly Line[], unsaved: readonly Line[]): void {
  const wasScheduled = Boolean(line.scheduledDate)
  const overlapping = collisions(line, saved, unsaved)
  line.scheduledDate = line.effectiveStartDate
  for (const other of overlapping) {
    endBefore(line, other)
    startAfter(line, other, saved.includes(other))
  }
  if (wasScheduled) line.scheduledDate = line.effectiveStartDate
  else if (startsWithEncounter(line)) line.scheduledDate = null
}

/** The order of the same drug that a line can't stand beside; of several the one that starts last. */
export const getConflictingDrugOrder = (
  line: Line,
  saved: readonly Line[],
  unsaved: readonly Line[],
): Line | undefined =>
  collisions(line, saved, unsaved)
    .sort((a, b) => Number(a.effectiveStartDate) - Number(b.effectiveStartDate))
    .at(-1)

/** An order can be revised once. */
const reviseOneOrder = (a: Line, b: Line) =>
  Boolean(a.previousOrderUuid && a.previousOrderUuid === b.previousOrderUuid) ||
  Boolean(a.replaces && b.replaces && isSameOrder(a.replaces, b.replaces))

/** Of the lines about to be saved, those for which the server would refuse the whole encounter. */
export function overlappingLines(lines: readonly Line[], saved: readonly Line[]): Line[] {
  const staying = saved.filter(order => !lines.some(line => revises(line, order)))
  return lines.filter(
    line =>
      staying.some(order => collide(order, line)) ||
      lines.some(other => other !== line && (collide(other, line) || reviseOneOrder(other, line))),
  )
}
