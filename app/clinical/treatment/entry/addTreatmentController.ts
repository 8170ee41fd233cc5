import type { Extension } from '../../../common/appFramework/extension'
import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { hasSameDose } from '../../../common/domain/orders/drugs/lineArithmetic'
import { attributesOf, type OrderAttribute } from '../../../common/domain/orders/drugs/orderAttributes'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import { openInNewWindow } from '../../../common/page/routing/links'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import { objectionTo } from '../history/objections'
import type { TreatmentTab } from '../treatmentTab'
import { type DrugItem, DrugSearchResult } from './drugSearchResult'
import { EntryForm } from './entryForm'
import type { EntryField } from './entryRules'

type Services = Pick<
  ClinicalServices,
  | 'clinicalAppConfigService'
  | 'clinicalController'
  | 'drugService'
  | 'locationService'
  | 'messagingService'
  | 'retrospectiveEntryService'
>

interface Focus {
  readonly field: EntryField
  readonly scroll: boolean
  /** Not on a touch screen, where a keyboard would come up over the history. */
  readonly onlyWithMouse?: boolean
}

/** The form of a medication tab, and the way of a line into it and out of it. */
export class AddTreatmentController {
  form: EntryForm
  /** The form shows what is wrong in it. */
  formInvalid = false
  isOpen = true
  /** Made anew each time the focus is to move. */
  focus: Focus = { field: 'drugName', scroll: false }
  /** The order that keeps the entry from being added, while the dialog tells of it. */
  alreadyActiveSimilarOrder: DrugOrderViewModel | undefined = undefined
  /** What the drop-down offers. */
  readonly drugs = new Load(() => this.getDrugs(''))
  readonly treatmentActionLinks: readonly Extension[]
  /** The listed line that the entry is an edit of, or the saved order that it revises. */
  private source: DrugOrderViewModel | undefined = undefined

  constructor(
    private readonly services: Services,
    readonly tab: TreatmentTab,
  ) {
    this.form = this.freshForm()
    this.treatmentActionLinks = services.clinicalAppConfigService.getTreatmentActionLink()
    model(this, { services: false, tab: false, treatmentActionLinks: false })
  }

  start(): () => void {
    if (this.tab.config.isDropDownForGivenConceptSet()) void this.drugs.run()
    return () => this.clearHighlights()
  }

  async getDrugs(term: string): Promise<DrugItem[]> {
    const { drugService } = this.services
    const { config } = this.tab
    // The app writes a drug with its form behind the name, and the server finds it by the name alone.
    const name = term.replace(/ \([^()]*\)?$/, '')
    const drugs = await (config.isAutoCompleteForAllConcepts()
      ? drugService.search(name)
      : drugService.getSetMembersOfConcept(config.getDrugConceptSet() ?? '', name || undefined))
    return drugs.flatMap(drug => DrugSearchResult.getAllMatchingSynonyms(drug, term))
  }

  toggle(): void {
    this.isOpen = !this.isOpen
  }

  incompleteDrugOrders(): boolean {
    return this.form.isBegun && Boolean(this.form.firstFault)
  }

  unaddedDrugOrders(): boolean {
    return !this.form.firstFault
  }

  add(): void {
    const field = this.form.isNameOpen ? 'drugName' : this.form.firstFault
    if (field) {
      // A second press on "Add" finds the form empty.
      this.formInvalid = this.form.isBegun
      this.focus = { field, scroll: true }
      return
    }
    const line = this.form.finish()
    this.alreadyActiveSimilarOrder = this.tab.fitIn(line)
    if (this.alreadyActiveSimilarOrder) return
    this.list(line)
    this.clearForm()
  }

  clearForm(): void {
    this.take(this.freshForm())
    this.focus = { field: 'drugName', scroll: false }
  }

  /** A refill is listed, and the next drug may be typed. */
  awaitNextDrug(): void {
    this.focus = { field: 'drugName', scroll: false, onlyWithMouse: true }
  }

  clearHighlights(): void {
    if (this.source) this.source.mark = undefined
    this.source = undefined
  }

  /** For a line that is not saved yet. */
  edit(listed: DrugOrderViewModel): void {
    if (!this.mayReplaceEntry()) return
    this.take(this.formOf(listed.cloneForEdit(this.tab.config)), listed)
  }

  /** A revision is another order, so what was to be noted on this one is taken back. */
  revise(order: DrugOrderViewModel): void {
    if (!this.mayReplaceEntry()) return
    const { config, consultation } = this.tab
    const { [order.uuid ?? '']: changed, ...others } = consultation.drugOrdersWithUpdatedOrderAttributes
    if (changed) {
      const saved = order.savedOrder?.orderAttributes as OrderAttribute[] | undefined
      order.orderAttributes = attributesOf(config.orderAttributes, saved)
      consultation.drugOrdersWithUpdatedOrderAttributes = others
    }
    const day = this.services.retrospectiveEntryService.getRetrospectiveDate()
    this.take(this.formOf(order.revise(config, day)), order)
    consultation.markEdited()
  }

  closeDialog(): void {
    this.alreadyActiveSimilarOrder = undefined
  }

  /** The day on which the entry would start as a refill: when all that is prescribed of its drug is over. */
  get refillStart(): Date | null {
    const order = this.alreadyActiveSimilarOrder
    return order ? this.tab.plan.overBehind(order) : null
  }

  refillConflictingDrug(): void {
    const order = this.alreadyActiveSimilarOrder
    if (!order) return
    const refill = this.form.line.refill()
    refill.follows = this.tab.plan.lastOf(order)
    refill.isRefill = false
    this.tab.appendRefill(refill)
    this.clearForm()
  }

  get canReviseConflictingDrug(): boolean {
    const { alreadyActiveSimilarOrder: order, tab } = this
    if (!order) return false
    return tab.saved.includes(order) ? !objectionTo('revise', order, tab) : tab.unsaved.includes(order)
  }

  /** The entry is dropped, and the order in its way comes into the form. */
  reviseConflictingDrug(): void {
    const order = this.alreadyActiveSimilarOrder
    if (!order || !this.canReviseConflictingDrug) return
    this.clearForm()
    if (this.tab.saved.includes(order)) this.revise(order)
    else this.edit(order)
  }

  async openActionLink({ url = '' }: Extension): Promise<void> {
    const { name = '' } = await this.services.locationService.getLoggedInLocation()
    const address = url
      .replace('{{patient_ref}}', encodeURIComponent(this.tab.patient.identifier ?? ''))
      .replace('{{location_ref}}', encodeURIComponent(name))
    openInNewWindow(address)
  }

  private mayReplaceEntry(): boolean {
    const isFree = !this.form.holdsEntry
    if (!isFree) this.services.messagingService.showMessage('error', 'MEDICATION_NOT_ADDED_KEY')
    return isFree
  }

  /** In the place of the very line that was edited, wherever that stands by now. */
  private list(line: DrugOrderViewModel): void {
    const { source, tab } = this
    const lines = line.isNewOrderSet ? tab.bucket.orderSetTreatments : tab.bucket.treatments
    line.mark = undefined
    if (source && lines.includes(source)) {
      line.include = source.include
      // Another dose than that of the order before it was typed, and stays.
      if (line.follows) line.isRefill &&= hasSameDose(line, line.follows)
      lines.splice(lines.indexOf(source), 1, line)
      // The tab hands on the new dose of a revision to what continues it, where it lists the order.
      tab.arrange()
      for (const other of tab.unsavedOnAllTabs) if (other.follows === source) other.follows = line
    } else {
      if (line.isNewOrderSet)
        Object.assign(line, { include: undefined, orderSetUuid: undefined, sortWeight: undefined })
      tab.append(line)
    }
  }

  private take(form: EntryForm, source?: DrugOrderViewModel): void {
    this.clearHighlights()
    this.closeDialog()
    this.form = form
    this.formInvalid = false
    this.source = source
    if (!source) return
    source.mark = 'edited'
    this.isOpen = true
    this.focus = { field: form.line.isUniformDosingType() ? 'dose' : 'morningDose', scroll: true }
  }

  private freshForm(): EntryForm {
    return this.formOf(new DrugOrderViewModel(this.tab.config, null, () => this.encounterDate()))
  }

  /** That of the consultation. */
  get firstDay(): Date {
    return this.services.retrospectiveEntryService.getRetrospectiveDate() ?? this.encounterDate() ?? DateUtil.now()
  }

  /** None when its day is over, unless entries count for that: a consultation may be open since yesterday. */
  private encounterDate(): Date | null {
    const date = DateUtil.parse(this.tab.consultation.encounterDateTime)
    const counts = this.services.clinicalController.isDatedBack || DateUtil.isSameDate(date, DateUtil.now())
    return counts ? date : null
  }

  private formOf(line: DrugOrderViewModel): EntryForm {
    return new EntryForm(line, this.tab.config, () => this.tab.consultation.markEdited())
  }
}
