import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { model } from '../../../common/page/model'
import type { TypedNumber } from '../../../common/ui/inputs'
import type { ClinicalServices } from '../../clinicalServices'
import { isOver, overlapping, stoppedAndOrdered } from '../saveTreatment'
import type { TreatmentTab } from '../treatmentTab'

/** The new prescription of a tab, and the change of several durations at once. */
export class NewDrugOrdersController {
  showBulkChangeToggle = false
  bulkDuration: TypedNumber = null
  bulkDurationUnit: string | undefined = undefined
  /** The lines that the change leaves alone. */
  private unselected: Line[] = []

  constructor(
    private readonly services: Pick<ClinicalServices, 'messagingService'>,
    readonly tab: TreatmentTab,
  ) {
    model(this, { services: false, tab: false })
  }

  get treatments(): Line[] {
    return this.tab.bucket.treatments
  }

  /** The lines for which a save would be refused, with the key of what is wrong. */
  get refused(): ReadonlyMap<Line, string> {
    const { consultation, unsaved } = this.tab
    const inConflict = [...stoppedAndOrdered(consultation, unsaved), ...overlapping(consultation)]
    return new Map([
      ...inConflict.map(line => [line, 'MEDICATION_IN_CONFLICT_KEY'] as const),
      ...unsaved.filter(line => isOver(line, consultation)).map(line => [line, 'MEDICATION_IS_OVER_KEY'] as const),
    ])
  }

  remove(line: Line): void {
    const at = this.treatments.indexOf(line)
    if (at < 0) return
    this.treatments.splice(at, 1)
    line.include = false
    this.tab.arrange()
  }

  /** Opens or closes the form. */
  bulkChangeDuration(): void {
    this.showBulkChangeToggle = !this.showBulkChangeToggle
    this.bulkDuration = null
    this.bulkDurationUnit = this.tab.config.durationUnits[0]?.name
    this.unselected = []
    if (this.showBulkChangeToggle && this.treatments.some(({ duration }) => !duration))
      this.services.messagingService.showMessage('info', 'MEDICATION_BULK_WITHOUT_DURATION_KEY')
  }

  /** A duration is typed that no line has got yet. */
  get isBulkBegun(): boolean {
    return this.showBulkChangeToggle && Boolean(this.bulkDuration)
  }

  isSelected(line: Line): boolean {
    return !this.unselected.includes(line)
  }

  select(lines: readonly Line[], isSelected: boolean): void {
    const others = this.unselected.filter(line => !lines.includes(line))
    this.unselected = isSelected ? others : [...others, ...lines]
  }

  setBulk(change: Partial<Pick<this, 'bulkDuration' | 'bulkDurationUnit'>>): void {
    Object.assign(this, change)
  }

  updateDuration(stepperValue: 1 | -1): void {
    this.bulkDuration = (Number(this.bulkDuration) || 0) + stepperValue
  }

  /** Changes nothing without a whole number above 0. */
  bulkDurationChangeDone(): void {
    const { bulkDuration: duration, bulkDurationUnit: durationUnit } = this
    const isDuration = typeof duration === 'number' && Number.isInteger(duration) && duration > 0
    for (const line of isDuration && durationUnit ? this.treatments.filter(one => this.isSelected(one)) : []) {
      if (!line.duration) line.quantityEnteredManually = false
      Object.assign(line, { duration, durationUnit })
      line.updateQuantity()
      line.calculateEffectiveStopDate()
    }
    this.tab.arrange()
    this.bulkChangeDuration()
  }
}
