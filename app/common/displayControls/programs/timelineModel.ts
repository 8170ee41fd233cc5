import { type Enrolment, nameOfState } from '../../domain/programs/enrolment'
import { DateUtil } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'

export interface TimelinePoint {
  readonly key: string
  readonly state: string
  readonly x: number
  /** Such as " 5 Mar17". */
  readonly dateLabel: string
}

/** The states that are not removed, by their start, on an axis from the first of them to the enrolment's end or now. */
export function timelinePoints({ states, dateCompleted }: Enrolment, xMax: number): TimelinePoint[] {
  const begun = states
    .filter(({ voided, startDate }) => !voided && instantOf(startDate))
    .sort((one, other) => instantOf(one.startDate) - instantOf(other.startDate))
  const start = instantOf(begun[0]?.startDate)
  const span = instantOf(dateCompleted ?? DateUtil.now()) - start
  return begun.map(state => ({
    key: state.uuid,
    state: nameOfState(state),
    // An enrolment may end in the instant in which it began, and the server's clock may be ahead of ours.
    x: span > 0 ? Math.min(1, (instantOf(state.startDate) - start) / span) * xMax : 0,
    dateLabel: String(DateUtil.formatAxisDate(state.startDate)).padStart(8),
  }))
}
