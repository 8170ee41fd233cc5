import { createAtom } from 'mobx'
import { DateUtil } from '../util/dates/dateUtil'

const MINUTE = 60_000

let timer: ReturnType<typeof setInterval> | undefined
const minutes = createAtom(
  'minutes',
  () => {
    timer = setInterval(() => minutes.reportChanged(), MINUTE)
  },
  () => clearInterval(timer),
)

/** The current time. What is drawn from it is drawn anew every minute: a page may stay open for days. */
export function passingTime(): Date {
  minutes.reportObserved()
  return DateUtil.now()
}
