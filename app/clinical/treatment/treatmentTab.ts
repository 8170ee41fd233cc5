import { computed } from 'mobx'
import type { Consultation } from '../../common/domain/consultation/consultation'
import { DrugOrderViewModel } from '../../common/domain/orders/drugs/drugOrderViewModel'
import type { DrugPlan } from '../../common/domain/orders/drugs/drugPlan'
import { isSameOrder, readsAsSameDrug } from '../../common/domain/orders/drugs/identity'
import { quantityOf } from '../../common/domain/orders/drugs/lineArithmetic'
import { NOT_STOPPED } from '../../common/domain/orders/drugs/lineCopies'
import { planOf, TabBucket, waitsForPush } from '../../common/domain/orders/drugs/prescriptions'
import { runOutSince } from '../../common/domain/orders/drugs/savedOrders'
import type { TreatmentConfig } from '../../common/domain/orders/drugs/treatmentConfig'
import type { VisitHistory } from '../../common/domain/visits/visitHistory'
import { list } from '../../common/page/model'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { BoardInputs } from '../consultation/boardState'
import { noteRevisedOrders, saveTreatment } from './saveTreatment'

export interface TreatmentInputs extends BoardInputs {
  readonly visitHistory: VisitHistory
  readonly tabConfigName: string
  readonly treatmentConfig: TreatmentConfig
  readonly activeDrugOrders: readonly DrugOrderRecord[]
  readonly earlierDrugOrders: readonly DrugOrderRecord[]
}

/**
 * What the patient takes, as this consultation goes by. The server may have stored the new lines with a save whose answer
 * was lost. They must not be in their own way then, so the orders stay as they were read before.
 */
function ordersToGoBy({ activeDrugOrders, consultation }: TreatmentInputs): readonly DrugOrderRecord[] {
  const { activeAndScheduledDrugOrders: lines, isSaveInDoubt, newlyAddedTabTreatments } = consultation
  const wereRead = Object.keys(newlyAddedTabTreatments).length > 0
  if (!isSaveInDoubt || !wereRead) return activeDrugOrders
  return lines.map(({ savedOrder }) => savedOrder).filter(order => order !== undefined)
}

const KEPT = {
  ...NOT_STOPPED,
  mark: 'kept',
  stoppedWith: undefined,
} satisfies Partial<DrugOrderViewModel>

/** What the parts of a medication tab work on together. */
export class TreatmentTab {
  readonly name: string
  readonly config: TreatmentConfig
  readonly consultation: Consultation
  readonly patient: BoardInputs['patientContext']['patient']
  readonly bucket: TabBucket
  /** The active and scheduled orders, with the marks that this consultation has put on them. */
  readonly saved: DrugOrderViewModel[]
  /** Its button may stand far below the new prescription, so it is brought into sight. */
  lastRefill: DrugOrderViewModel | undefined
  /** The saved orders as they were read just now, without any mark. */
  private running: readonly DrugOrderViewModel[]
  /** Of drugs that others still give: whoever stops or revises such a drug has settled them. */
  readonly refusedStops: readonly DrugOrderViewModel[]
  private readonly runOut: readonly DrugOrderViewModel[]
  private readonly unlisted: DrugOrderViewModel[] = []
  /** Every button of the history asks it. */
  private readonly planned = computed(() => planOf(this.consultation))

  constructor(private readonly inputs: TreatmentInputs) {
    const { consultation, earlierDrugOrders, patientContext, tabConfigName, treatmentConfig } = inputs
    const since = DateUtil.parse(consultation.encounterDateTime)
    const lineOf = (order: DrugOrderRecord) => DrugOrderViewModel.createFromContract(order, treatmentConfig)
    this.name = tabConfigName
    this.config = treatmentConfig
    this.consultation = consultation
    this.patient = patientContext.patient
    this.bucket = consultation.newlyAddedTabTreatments[tabConfigName] ?? new TabBucket()
    const lines = ordersToGoBy(inputs).map(lineOf)
    const isGiven = (stop: DrugOrderViewModel) => lines.some(line => line.uuid && readsAsSameDrug(line, stop))
    this.refusedStops = lines.filter(line => line.isNotSent && line.discontinued() && isGiven(line))
    this.running = lines.filter(line => !this.refusedStops.includes(line))
    this.runOut = since ? runOutSince(since, earlierDrugOrders).map(lineOf) : []
    const { discontinuedDrugs, drugOrdersWithUpdatedOrderAttributes: changed } = consultation
    const unmarked = this.running.filter(order => !discontinuedDrugs.some(marked => isSameOrder(marked, order)))
    this.saved = list([...unmarked.map(order => changed[order.uuid ?? ''] ?? order), ...discontinuedDrugs])
  }

  /** Makes the tab a part of its consultation. The handler stays when the tab is left. */
  attach(): void {
    const { consultation } = this
    consultation.newlyAddedTabTreatments = { ...consultation.newlyAddedTabTreatments, [this.name]: this.bucket }
    // While a save is in doubt, the change may be its own.
    if (!consultation.isSaveInDoubt) noteRevisedOrders(consultation, this.inputs.earlierDrugOrders)
    consultation.activeAndScheduledDrugOrders = this.saved
    consultation.preSaveHandler.register('drugOrderSaveHandlerKey', () =>
      saveTreatment(consultation, this.running, this.runOut, this.refusedStops),
    )
  }

  get unsaved(): DrugOrderViewModel[] {
    return this.bucket.lines
  }

  get unsavedOnAllTabs(): DrugOrderViewModel[] {
    return Object.values(this.consultation.newlyAddedTabTreatments).flatMap(({ lines }) => lines)
  }

  /** An order has one line wherever it is listed, so that a mark shows in every list. */
  lineOf(order: DrugOrderRecord): DrugOrderViewModel {
    const known = order.uuid && [...this.saved, ...this.unlisted].find(({ uuid }) => uuid === order.uuid)
    if (known) return known
    const line = Object.assign(DrugOrderViewModel.createFromContract(order, this.config), { isUnlisted: true })
    if (line.isActive()) this.unlisted.push(line)
    return line
  }

  /** Whether a stop of its drug waits until somebody has settled it. */
  hasRefusedStop(order: DrugOrderViewModel): boolean {
    return this.refusedStops.some(stop => readsAsSameDrug(stop, order))
  }

  waitsForPush(order: DrugOrderViewModel): boolean {
    return waitsForPush(this.consultation, order)
  }

  get plan(): DrugPlan {
    return this.planned.get()
  }

  /** Moves the line's dates to where they touch no other order of its drug, and answers the order that is in its way even so. */
  fitIn(line: DrugOrderViewModel): DrugOrderViewModel | undefined {
    const plan = planOf(this.consultation, [line, ...this.unsaved])
    plan.setEffectiveDates(line)
    return plan.getConflictingDrugOrder(line)
  }

  append(line: DrugOrderViewModel): void {
    if (line.drugNonCoded) line.concept = this.config.nonCodedDrugconcept ?? line.concept
    line.quantity ||= 0
    this.bucket.treatments.push(line)
    this.arrange()
    this.consultation.markEdited()
  }

  /**
   * After each change of the new prescriptions: refills follow what has become of their orders, and those that a revision
   * takes the place of are stopped with it.
   */
  arrange(): void {
    const { plan } = this
    for (const order of [...this.saved]) {
      const revision = plan.replacementOf(order)
      const isStoppedByRevision = order.stoppedWith && !order.stoppedWith.savedOrder
      if (revision && !order.isMarkedForDiscontinue) this.markToStop(order, revision)
      else if (revision && isStoppedByRevision) order.stoppedWith = revision
      else if (isStoppedByRevision) this.unmark(order)
    }
    // Stopping changes what moves behind a revision, so the lines follow only now.
    const { plan: present } = this
    for (const line of this.unsavedOnAllTabs) present.follow(line)
  }

  /** `stoppedWith` is what takes the order along. What was to stop tomorrow keeps the reason that was given for it. */
  markToStop(order: DrugOrderViewModel, stoppedWith?: DrugOrderViewModel): void {
    const { dateStopped, orderReasonConcept, orderReasonText } = order
    Object.assign(order, {
      ...KEPT,
      ...(dateStopped && { orderReasonConcept, orderReasonText }),
      mark: 'toStop',
      dateStopped: DateUtil.now(),
      stoppedWith,
    } satisfies Partial<DrugOrderViewModel>)
    this.consultation.discontinuedDrugs.push(order)
    this.consultation.markEdited()
  }

  unmark(order: DrugOrderViewModel): void {
    const { consultation } = this
    consultation.discontinuedDrugs = consultation.discontinuedDrugs.filter(marked => !isSameOrder(marked, order))
    Object.assign(order, KEPT)
    this.dropEnded(order)
  }

  /**
   * The server takes no refill without a quantity, and an order of another program may have none. A hospital that never
   * asks for it is asked only when none can be worked out.
   */
  appendRefill(line: DrugOrderViewModel): void {
    if (!line.quantity) {
      const isHidden = line.simpleDrugForm || this.config.isHiddenField('quantity')
      line.quantity = quantityOf(line) || 0
      line.quantityUnit = line.doseUnits || line.quantityUnit
      line.isQuantityAsked = !line.quantity || !isHidden
    }
    this.append(line)
  }

  forget(voided: DrugOrderViewModel): void {
    this.running = this.running.filter(order => !isSameOrder(order, voided))
    this.dropEnded(voided)
  }

  /** An order that others have ended was listed for the sake of its mark alone. */
  dropEnded(order: DrugOrderViewModel): void {
    if (this.running.some(one => isSameOrder(one, order))) return
    this.saved.splice(0, this.saved.length, ...this.saved.filter(one => !isSameOrder(one, order)))
  }
}
