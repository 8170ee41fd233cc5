import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { wholeSecond } from '../orders/drugs/drugTimes'

interface Lasting {
  readonly startDatetime?: DateValue
  readonly stopDatetime?: DateValue
}

export const startOf = ({ startDatetime }: Lasting) => Number(DateUtil.parse(startDatetime))
const endOf = ({ stopDatetime }: Lasting) => Number(DateUtil.parse(stopDatetime) ?? Number.POSITIVE_INFINITY)

export const spans = (at: number) => (visit: Lasting) => startOf(visit) <= at && at <= endOf(visit)

/**
 * The visit into which something of that moment goes: one that was going on. While a visit is open, the next that began
 * later that day is made to begin with it.
 */
export function visitOfTime<Visit extends Lasting>(visits: readonly Visit[], moment: DateValue): Visit | undefined {
  const at = wholeSecond(Number(DateUtil.parse(moment)))
  const ofThen = visits.find(spans(at))
  if (ofThen || visits.every(({ stopDatetime }) => stopDatetime)) return ofThen
  const laterThatDay = visits.filter(visit => startOf(visit) > at && DateUtil.isSameDate(visit.startDatetime, moment))
  return laterThatDay.sort((one, other) => startOf(one) - startOf(other))[0]
}
