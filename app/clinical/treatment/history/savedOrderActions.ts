import { STOP_RULE } from '../../../common/conceptSet/rules/formConditions'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { isSameOrder } from '../../../common/domain/orders/drugs/identity'
import type { StopReason } from '../../../common/domain/orders/drugs/treatmentConfig'
import { HttpFailure } from '../../../common/page/http/http'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import type { AddTreatmentController } from '../entry/addTreatmentController'
import { nameOfReason } from '../saveTreatment'
import type { TreatmentTab } from '../treatmentTab'

const KEPT = {
  mark: 'kept',
  dateStopped: null,
  orderReasonConcept: null,
  orderReasonText: null,
} satisfies Partial<Line>

export const isRefused = ({ savedOrder }: Line): boolean => Boolean(savedOrder?.isRefused)

/** What can be done with a saved order, from the history and from a section alike. */
export class SavedOrderActions {
  constructor(
    private readonly services: Pick<ClinicalServices, 'formConditions' | 'retrospectiveEntryService'>,
    readonly tab: TreatmentTab,
    private readonly entry: AddTreatmentController,
  ) {}

  /** What is listed only to be settled is not taken any more. */
  canRefill = (order: Line): boolean =>
    Boolean(order.effectiveStopDate) && !order.isDrugRetired && (order.isActive() || !isRefused(order))
  canRevise = (order: Line): boolean =>
    order.isActive() && !order.isMarkedForDiscontinue && !this.tab.waitsForPush(order)
  canStop = (order: Line): boolean => !order.isBeingEdited && (order.isActive() || isRefused(order))

  refill(order: Line): void {
    this.refillAll([order])
    this.entry.awaitNextDrug()
  }

  refillAll(orders: readonly Line[]): void {
    for (const order of orders.filter(this.canRefill)) {
      this.tab.lastRefill = order.refill(undefined, this.chosenDay)
      this.tab.appendRefill(this.tab.lastRefill)
    }
  }

  revise(order: Line): void {
    if (this.canRevise(order)) this.entry.revise(order)
  }

  async discontinue(order: Line): Promise<void> {
    if (!this.canStop(order) || order.isMarkedForDiscontinue) return
    const { consultation } = this.tab
    Object.assign(order, { ...KEPT, mark: 'toStop', dateStopped: DateUtil.now() } satisfies Partial<Line>)
    const day = DateUtil.getDateWithoutTime(this.chosenDay)
    if (day && day >= this.stopDays(order).min) this.setStopDay(order, day)
    consultation.discontinuedDrugs.push(order)
    consultation.markEdited()
    await this.updateFormConditions(order)
  }

  undoDiscontinue(order: Line): void {
    const { consultation } = this.tab
    consultation.discontinuedDrugs = consultation.discontinuedDrugs.filter(marked => !isSameOrder(marked, order))
    Object.assign(order, KEPT)
    this.tab.dropEnded(order)
  }

  /** A voided order can be neither stopped nor revised, and is in nobody's way. */
  forget(voided: Line): void {
    if (voided.isBeingEdited) this.entry.clearForm()
    this.undoDiscontinue(voided)
    this.tab.forget(voided)
  }

  /** From the order's start, or today for one that starts later, up to tomorrow. */
  stopDays({ effectiveStartDate: start }: Line): { readonly min: string; readonly max: string } {
    const now = DateUtil.now()
    return {
      min: DateUtil.getDateWithoutTime(start && start < now ? start : now),
      max: DateUtil.getDateWithoutTime(DateUtil.addDays(now, 1)),
    }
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
