import { STOP_RULE } from '../../../common/conceptSet/rules/formConditions'
import { isNamed } from '../../../common/domain/merge/drugs/drugOrderChanges'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { isSameOrder, revises } from '../../../common/domain/orders/drugs/identity'
import { nameOfReason } from '../../../common/domain/orders/drugs/stopReason'
import type { StopReason } from '../../../common/domain/orders/drugs/treatmentConfig'
import { HttpFailure } from '../../../common/page/http/http'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import type { AddTreatmentController } from '../entry/addTreatmentController'
import type { TreatmentTab } from '../treatmentTab'
import { isRefused, objectionTo } from './objections'

/** What can be done with a saved order, from the history and from a section alike. */
export class SavedOrderActions {
  constructor(
    private readonly services: Pick<ClinicalServices, 'formConditions' | 'retrospectiveEntryService'>,
    readonly tab: TreatmentTab,
    private readonly entry: AddTreatmentController,
  ) {}

  canRefill = (order: Line): boolean => !objectionTo('refill', order, this.tab)
  canRevise = (order: Line): boolean => !objectionTo('revise', order, this.tab)
  canStop = (order: Line): boolean => !objectionTo('stop', order, this.tab)

  /** What stands for the order by now is refilled: its revision, when one has been entered. */
  refill(order: Line): void {
    if (!this.canRefill(order)) return
    this.tab.lastRefill = this.tab.plan.standingFor(order).refill(undefined, this.chosenDay)
    this.tab.appendRefill(this.tab.lastRefill)
    this.entry.awaitNextDrug()
  }

  refillAll(orders: readonly Line[]): void {
    for (const order of orders) this.refill(order)
  }

  revise(order: Line): void {
    if (this.canRevise(order)) this.entry.revise(order)
  }

  async discontinue(order: Line): Promise<void> {
    if (!this.canStop(order) || order.isMarkedForDiscontinue) return
    const later = this.goingAlongWith(order)
    this.tab.markToStop(order)
    const day = DateUtil.getDateWithoutTime(this.chosenDay)
    if (day && day >= this.stopDays(order).min) this.setStopDay(order, day)
    // What a revision has taken along stays stopped when that is removed.
    for (const each of later)
      if (each.isMarkedForDiscontinue) each.stoppedWith = order
      else this.tab.markToStop(each, order)
    await this.updateFormConditions(order)
  }

  /** Who takes back what the server refuses decides for its refills, not for the orders of others, which stand. */
  private goingAlongWith(order: Line): Line[] {
    const isDecided = ({ isMarkedForDiscontinue, stoppedWith }: Line) =>
      isMarkedForDiscontinue && !stoppedWith?.isRevision
    const later = this.tab.plan.laterOrdersOf(order).filter(each => !isDecided(each))
    if (!isRefused(order)) return later.filter(each => !isRefused(each))
    const gone = new Set([order])
    for (const each of later)
      if ([...gone].some(({ savedOrder = {} }) => isNamed(savedOrder, each.savedOrder?.follows))) gone.add(each)
    return later.filter(each => gone.has(each))
  }

  /** What was stopped along with the order comes back with it, and may come back alone. */
  undoDiscontinue(order: Line): void {
    const { saved, unmark } = { saved: [...this.tab.saved], unmark: (each: Line) => this.tab.unmark(each) }
    const revision = order.stoppedWith && this.tab.plan.replacementOf(order)
    if (revision) revision.spared = [...(revision.spared ?? []), order]
    unmark(order)
    for (const each of saved) if (each.stoppedWith && isSameOrder(each.stoppedWith, order)) unmark(each)
    this.tab.arrange()
  }

  /** A voided order can be neither stopped nor revised, and is in nobody's way. Its revision is an order of its own. */
  forget(voided: Line): void {
    if (voided.isBeingEdited && !this.entry.form.holdsEntry) this.entry.clearForm()
    for (const line of [...this.tab.unsavedOnAllTabs, this.entry.form.line]) if (revises(line, voided)) line.becomeNew()
    this.undoDiscontinue(voided)
    this.tab.forget(voided)
  }

  /** From the day of the consultation, or the order's start if that is later, up to tomorrow. */
  stopDays({ effectiveStartDate: start }: Line): { readonly min: string; readonly max: string } {
    const [first, now] = [this.entry.firstDay, DateUtil.now()]
    return {
      min: DateUtil.getDateWithoutTime(start && start > first && start < now ? start : first),
      max: DateUtil.getDateWithoutTime(DateUtil.addDays(now, 1)),
    }
  }

  /** An earlier stop belongs to an entry that is dated back. */
  mayHaveStoppedEarlier({ effectiveStartDate: start }: Line): boolean {
    return Boolean(start && start < DateUtil.getDate(this.entry.firstDay))
  }

  /** A day outside the bounds counts as none. On the day of its start an order is not stopped before it began. */
  setStopDay(order: Line, day: string): void {
    const { min, max } = this.stopDays(order)
    const known = [DateUtil.now(), order.effectiveStartDate].find(moment => DateUtil.isSameDate(moment, day))
    order.dateStopped = min <= day && day <= max ? (known ?? DateUtil.parse(day)) : null
  }

  async setStopReason(order: Line, reason: StopReason | null): Promise<void> {
    order.orderReasonConcept = reason
    await this.updateFormConditions(order)
  }

  setStopNotes(order: Line, notes: string): void {
    order.orderReasonText = notes
  }

  /** The day that entries are dated back to. */
  private get chosenDay(): Date | null {
    return this.services.retrospectiveEntryService.getRetrospectiveDate()
  }

  /** The implementation may take notes for some reasons only. Rules that can't be fetched forbid nothing. */
  private async updateFormConditions(order: Line): Promise<void> {
    const { formConditions } = this.services
    await formConditions.load().catch(failure => {
      if (!(failure instanceof HttpFailure)) throw failure
    })
    const reason = nameOfReason(order.orderReasonConcept)
    order.orderReasonNotesEnabled =
      !formConditions.has(STOP_RULE) || Boolean(reason && formConditions.run(STOP_RULE, order.toPlain(), reason))
    if (!order.orderReasonNotesEnabled) order.orderReasonText = null
  }
}
