import type { DrugOrderName } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { isSameDrugAtServer } from '../../merge/drugs/drugCourses'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { lastSecondBefore, overlap, type Timed, timeOver } from './drugTimes'
import { isSameOrder, readsAsSameDrug, revises } from './identity'
import { hasSameDose } from './lineArithmetic'

const { isSameDate } = DateUtil

const nameOf = (line: Line) => (line.savedOrder ?? line) as DrugOrderName
const startOf = ({ effectiveStartDate }: Line) => Number(effectiveStartDate)
const byStart = (one: Line, next: Line) => startOf(one) - startOf(next)

/** An order can be revised once. */
const reviseOneOrder = (a: Line, b: Line) =>
  Boolean(a.previousOrderUuid && a.previousOrderUuid === b.previousOrderUuid) ||
  Boolean(a.replaces && b.replaces && isSameOrder(a.replaces, b.replaces))

/** The line ends on the day on which the other order starts. */
function endBefore(line: Line, { effectiveStartDate: start, effectiveStopDate: stop }: Line): void {
  if (start && isSameDate(start, line.effectiveStopDate) && !isSameDate(stop, line.effectiveStartDate))
    line.autoExpireDate = lastSecondBefore(start)
}

/** The line starts on the day on which the other order ends, and that day has a second left. */
function startAfter(line: Line, other: Line): void {
  const [start, over] = [line.effectiveStartDate, timeOver(other)]
  if (over && isSameDate(other.effectiveStopDate, start) && isSameDate(over, start)) line.follows = other
}

/**
 * Whether a refill that the server doesn't know yet is put off by the revision alone, because it begins when the order
 * before it ends. Days until a later change are an order of their own.
 */
const goesAlong = (refill: Line, revision: Line) =>
  Boolean(refill.isNotSent && refill.savedOrder?.follows) && hasSameDose(refill, revision) && !revision.isScheduled()

/**
 * All orders of a patient's drugs, the saved and the entered ones. It tells what follows an order and what is in its way.
 * A refill, or a change from a later day, is an order of its own, but makes no sense without the one before it.
 */
export class DrugPlan {
  /** Refills that stay behind a revised order, each as it begins when the order before it ends. */
  readonly moved: ReadonlyMap<Line, Line>

  /** `waitsForPush` tells which saved orders can't be changed yet. */
  constructor(
    private readonly saved: readonly Line[],
    private readonly entered: readonly Line[],
    private readonly waitsForPush: (order: Line) => boolean = () => false,
  ) {
    this.moved = new Map(entered.flatMap(revision => this.movedBehind(revision)))
  }

  /** The later saved orders of its drug, also after a gap and by a colleague. */
  laterOrdersOf(order: Line): Line[] {
    const isLater = (other: Line) => other.isActive() && startOf(other) > startOf(order)
    return this.saved
      .filter(other => isLater(other) && isSameDrugAtServer(nameOf(other), nameOf(order)) && !isSameOrder(other, order))
      .sort(byStart)
  }

  /** The order as it is to stand after the save. */
  standingFor(order: Line): Line {
    const target = this.revisedBy(order) ?? this.saved.find(each => isSameOrder(each, order))
    if (!target) return order
    return this.entered.find(line => revises(line, target)) ?? this.moved.get(target) ?? target
  }

  /**
   * The entered revision that takes the place of this refill: it gives another dose than the order that was refilled. A
   * refill that gets a dose of its own stays.
   */
  replacementOf(refill: Line): Line | undefined {
    if (this.entered.some(line => revises(line, refill) && !hasSameDose(line, refill))) return undefined
    return this.entered.find(revision => {
      const order = revision.spared?.some(spared => isSameOrder(spared, refill)) ? undefined : this.revisedBy(revision)
      return (
        order &&
        hasSameDose(refill, order) &&
        !hasSameDose(revision, order) &&
        this.laterOrdersOf(order).some(later => isSameOrder(later, refill))
      )
    })
  }

  /** Whether another order goes on with the drug, saved or entered. */
  isFollowed(order: Line): boolean {
    const stays = (later: Line) => !later.isMarkedForDiscontinue && !this.replacementOf(later)
    const isNext = (line: Line) =>
      line.include !== false && !revises(line, order) && readsAsSameDrug(line, order) && startOf(line) > startOf(order)
    return this.laterOrdersOf(order).some(stays) || this.entered.some(isNext)
  }

  /** When the drug is over as far as it is prescribed. */
  overBehind(order: Line): Date | null {
    return timeOver(this.lastOf(order))
  }

  /** The order of the drug that ends last. */
  lastOf(order: Line): Line {
    const later = [...this.laterOrdersOf(order), ...this.entered.filter(line => readsAsSameDrug(line, order))]
    return later
      .filter(line => !line.isMarkedForDiscontinue && line.include !== false && !line.isBeingEdited)
      .map(line => this.standingFor(line))
      .reduce((last, line) => (Number(timeOver(line)) > Number(timeOver(last)) ? line : last), this.standingFor(order))
  }

  /** Has an entered line continue what has become of its order by now, with the dose that this has. */
  follow(line: Line): void {
    const { follows: earlier } = line
    if (!earlier) return
    const saved = line.continues ?? this.revisedBy(earlier) ?? earlier
    const order = this.replacementOf(saved) ?? this.standingFor(saved)
    if (order === earlier || order === line) return
    const isRefill = line.isRefill && !line.hasChosenStart
    if (isRefill && hasSameDose(line, earlier) && !hasSameDose(line, order)) line.takeDoseOf(order)
    line.follows = order
    line.continues = order === saved ? undefined : saved
  }

  /** Moves a line apart from orders of its drug that it only touches on one day. */
  setEffectiveDates(line: Line): void {
    for (const other of this.collisions(line)) {
      endBefore(line, other)
      startAfter(line, other)
    }
  }

  /** The order of the same drug that a line can't stand beside: the one that starts last, but not the refill of another. */
  getConflictingDrugOrder(line: Line): Line | undefined {
    const found = this.collisions(line).sort(byStart)
    return found.findLast((order, at) => !found.slice(0, at).some(earlier => hasSameDose(earlier, order)))
  }

  /** The entered lines for which the server would refuse the whole encounter. */
  get refused(): Line[] {
    const isRefused = (line: Line) =>
      this.collisions(line).length > 0 || this.entered.some(other => other !== line && reviseOneOrder(other, line))
    return this.entered.filter(isRefused)
  }

  private revisedBy(revision: Line): Line | undefined {
    return revision.isRevision ? this.saved.find(order => revises(revision, order)) : undefined
  }

  /** Whether a line is to continue this one, wherever that ends. */
  private isBehind({ follows }: Line, line: Line): boolean {
    if (!follows) return false
    return follows.isBeingEdited || this.standingFor(follows) === line || this.isBehind(follows, line)
  }

  /** A drug that gets another dose on a later day is taken until then. */
  private timeOf(order: Line): Timed | undefined {
    const revision = this.entered.find(line => revises(line, order))
    if (!revision) return this.moved.get(order) ?? order
    const { effectiveStartDate, savedOrder } = order
    const over = revision.isScheduled() && !order.isScheduled() && revision.effectiveStartDate
    return over ? { effectiveStartDate, effectiveStopDate: lastSecondBefore(over), savedOrder } : undefined
  }

  private collisions(line: Line): Line[] {
    const isInTheWay = (order: Line) =>
      !revises(line, order) &&
      !(order.isMarkedForDiscontinue && (line.isRevision || order.stoppedWith?.isRevision)) &&
      !this.replacementOf(order)
    const others = this.entered.filter(
      other => other !== line && !other.isBeingEdited && other.include !== false && !this.isBehind(other, line),
    )
    return [...this.saved.filter(isInTheWay), ...others].filter(other => {
      const time = readsAsSameDrug(other, line) && this.timeOf(other)
      return time && overlap(line, time)
    })
  }

  private movedBehind(revision: Line): [Line, Line][] {
    const order = this.revisedBy(revision)
    if (!order) return []
    const moves: [Line, Line][] = []
    let [before, after] = [order, revision]
    for (const refill of this.laterOrdersOf(order)) {
      const [was, over] = [timeOver(before), timeOver(after)]
      const isOwn = refill.isMarkedForDiscontinue || this.entered.some(line => revises(line, refill))
      const canMove = goesAlong(refill, revision) || !this.waitsForPush(refill)
      if (isOwn || !hasSameDose(refill, order) || this.replacementOf(refill) || !canMove) break
      const isNext = Math.abs(startOf(refill) - Number(was)) <= 1000
      if (!over || !(isNext || Number(over) > startOf(refill))) break
      const moved = refill.revise()
      Object.assign(moved, { follows: after, effectiveStartDate: undefined, mark: undefined })
      moves.push([refill, moved])
      before = refill
      after = moved
    }
    return moves
  }
}
