import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { HttpFailure } from '../../../common/page/http/http'
import { Load, stateAfter } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import type { OrderSetRecord } from '../../../common/strategies/shared/orderSetService'
import { TypingPause } from '../../../common/util/calls/typingPause'
import type { ClinicalServices } from '../../clinicalServices'
import type { TreatmentTab } from '../treatmentTab'
import { createDrugOrderViewModel, type OrderTemplate, templatesFor } from './orderSetLines'

const SHORTEST_SEARCH = 3

/** Finds order sets and turns one into the lines of its tab. */
export class OrderSetsController {
  /** Absent while the text is too short. Each text has its own, so a late answer reaches nobody. */
  search: Load<readonly OrderSetRecord[]> | undefined = undefined
  isAdding = false
  isOpen = true
  /** The set waits for it: without a date it would start today. */
  isDateHalfTyped = false
  /** Why the last Add has added nothing. */
  failure: ReturnType<typeof stateAfter> | undefined = undefined
  /** The orders in the way of the set, while the dialog lists them. */
  conflicts: Line[] = []
  private isShown = false
  private readonly pause = new TypingPause()

  constructor(
    private readonly services: Pick<ClinicalServices, 'orderSetService' | 'retrospectiveEntryService' | 'spinner'>,
    readonly tab: TreatmentTab,
  ) {
    model(this, { services: false, tab: false, pause: false, isShown: false })
  }

  start(): () => void {
    this.isShown = true
    const { newOrderSet } = this.tab.bucket
    if (!newOrderSet.uuid) newOrderSet.date ??= this.services.retrospectiveEntryService.getRetrospectiveDate()
    return () => {
      this.isShown = false
      this.pause.cancel()
    }
  }

  /** A tab holds one set at a time. */
  get isLocked(): boolean {
    return this.isAdding || Boolean(this.tab.bucket.newOrderSet.uuid)
  }

  toggle(): void {
    this.isOpen = !this.isOpen
  }

  type(text: string): void {
    this.tab.bucket.newOrderSet.searchQuery = text
    void this.pause.wait().then(() => this.getFilteredOrderSets(text.trim()))
  }

  startOn(day: Date | null, isHalfTyped = false): void {
    this.tab.bucket.newOrderSet.date = day
    this.isDateHalfTyped = isHalfTyped
  }

  async getFilteredOrderSets(term: string): Promise<void> {
    const ask = () => this.services.orderSetService.getOrderSetsByQuery(term)
    this.search = term.length < SHORTEST_SEARCH ? undefined : new Load(ask)
    await this.search?.run()
  }

  async addOrderSet(orderSet: OrderSetRecord): Promise<void> {
    if (this.isLocked || this.isDateHalfTyped) return
    const { orderSetService, spinner } = this.services
    this.pause.cancel()
    this.isAdding = true
    this.failure = undefined
    try {
      // The page waits, or a save could be pressed meanwhile, and would say "Saved" without the set.
      const templates = await spinner.forAjaxPromise(templatesFor(orderSetService, this.tab.patient.uuid, orderSet))
      // Lines that nobody has seen must not be saved from another board.
      if (this.isShown) this.list(orderSet, templates)
    } catch (failure) {
      this.failure = stateAfter(failure)
      if (!(failure instanceof HttpFailure)) throw failure
    } finally {
      this.isAdding = false
    }
  }

  removeOrderSet(): void {
    const { newOrderSet, orderSetTreatments } = this.tab.bucket
    newOrderSet.name = undefined
    newOrderSet.uuid = undefined
    for (const line of orderSetTreatments) line.include = false
    orderSetTreatments.length = 0
  }

  include(line: Line, isIncluded: boolean): void {
    line.include = isIncluded
    const conflict = isIncluded ? this.tab.fitIn(line) : undefined
    if (conflict) line.include = false
    this.conflicts = conflict ? [conflict] : []
  }

  closeDialog(): void {
    this.conflicts = []
  }

  /** One conflict leaves every line unticked, for the person to choose. */
  private list({ name, uuid }: OrderSetRecord, templates: readonly OrderTemplate[]): void {
    const { bucket, config, consultation } = this.tab
    const lines = templates.map(template => createDrugOrderViewModel(template, config, bucket.newOrderSet.date))
    const conflicts = lines.flatMap((line, at) => {
      Object.assign(line, { orderSetUuid: uuid, sortWeight: at + 1 })
      const conflict = this.tab.fitIn(line)
      bucket.orderSetTreatments.push(line)
      return conflict ?? []
    })
    for (const line of lines) line.include = !conflicts.length
    this.conflicts = [...new Set(conflicts)]
    Object.assign(bucket.newOrderSet, { name, uuid })
    consultation.markEdited()
  }
}
