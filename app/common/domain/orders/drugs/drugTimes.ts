import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'

const SECOND = 1000

/** A date as a record holds it, in whatever form. */
export const dateOf = (value: unknown) => DateUtil.parse(value as DateValue)

/** The server keeps whole seconds. */
export const wholeSecond = (time: number): number => Math.floor(time / SECOND) * SECOND

/** What an order, or a line that becomes one, tells of when its drug is taken. */
export interface Timed {
  readonly effectiveStartDate?: Date | null
  readonly effectiveStopDate?: Date | null
  readonly autoExpireDate?: Date | null
  readonly savedOrder?: object
}

const isMidnight = (moment: Date) => Number(DateUtil.getDate(moment)) === Number(moment)

/**
 * The last second of a drug whose time is over at that moment: that is how the server keeps an end. It takes midnight for
 * the end of that day, so this is never midnight.
 */
export function lastSecondBefore(over: Date): Date {
  const last = DateUtil.subtractSeconds(over, 1)
  return isMidnight(last) ? DateUtil.subtractSeconds(last, 1) : last
}

/** When the time that ends with this last second is over, and the next order of the drug may begin. */
export const overAfter = (lastSecond: Date): Date => new Date(Number(lastSecond) + SECOND)

/**
 * When an order's time is over; nothing for one without end. A line that is not saved yet ends to the moment after its
 * duration, unless another order ends it.
 */
export function timeOver({ autoExpireDate, effectiveStopDate, savedOrder }: Timed): Date | null {
  if (!effectiveStopDate) return null
  return savedOrder || autoExpireDate ? overAfter(effectiveStopDate) : effectiveStopDate
}

/** Whether a drug is taken by both at a time. Less than a second is no time. */
export function overlap(one: Timed, other: Timed): boolean {
  const reaches = (earlier: Timed, { effectiveStartDate: start }: Timed) => {
    const over = timeOver(earlier)
    return !over || Number(over) - Number(start) >= SECOND
  }
  return reaches(one, other) && reaches(other, one)
}

/** What somebody has chosen for a line that is not saved yet. */
interface Choice {
  /** Its first day. Without one it begins with its encounter, and a field that was emptied has `null`. */
  readonly start?: Date | null
  /** The order that it continues, or that ends on its first day. */
  readonly follows?: Timed
}

/** When a line begins. `now` is the time of its encounter. */
export function beginOf({ follows, start }: Choice, now: Date): Date | null {
  const [own, over] = [start === undefined ? now : start, follows && timeOver(follows)]
  const isBehind = own && over && over > own && (start === undefined || DateUtil.isSameDate(over, own))
  return isBehind ? over : own
}
