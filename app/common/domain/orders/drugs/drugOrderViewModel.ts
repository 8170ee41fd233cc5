import { model } from '../../../page/model'
import { passingTime } from '../../../page/passingTime'
import type { NamedRecord } from '../../../records/common'
import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { generateUuid } from '../../../util/uuid'
import { nameOnDevice, replacementOf } from '../../merge/drugs/drugOrderChanges'
import {
  calculateUniformDose,
  destructureReal,
  dosesOfDay,
  type UniformDosing,
  type VariableDosing,
  type WrittenDose,
} from '../dose'
import { DrugOrder } from '../drugOrder'
import { beginOf, overlap } from './drugTimes'
import type { Line, LineDrug, Mark } from './line'
import { daysOf, defaultDurationUnitOf, endAfter, quantityOf } from './lineArithmetic'
import { editableCopyOf, OF_ITS_OWN, refillOf, revisionOf } from './lineCopies'
import { lineFieldsOf } from './lineFromOrder'
import * as texts from './lineTexts'
import { attributeObservations, attributesOf, type OrderAttribute } from './orderAttributes'
import { isStopped } from './savedOrders'
import type { Named, StopReason, TreatmentConfig } from './treatmentConfig'

type DosingType = 'uniform' | 'variable'

let linesMade = 0

/**
 * One line of a prescription, saved or not. The records and dates in it are replaced, never changed in place, so a
 * copy is independent of its source.
 */
export class DrugOrderViewModel implements Line {
  drug?: LineDrug | null
  drugNonCoded?: string | null
  isNonCodedDrug = false
  concept?: { readonly uuid?: string; readonly name?: string } | null
  drugNameDisplay?: string
  isDrugRetired?: boolean

  frequencyType: DosingType = 'uniform'
  uniformDosingType: UniformDosing = {}
  variableDosingType: VariableDosing = {}
  /** Another program wrote the order, with its dose only among the instructions. */
  reverseSynced?: boolean
  /** That dose. A refill hands it on as it was written, until the line gets a dose of its own. */
  writtenDose?: WrittenDose
  dosage?: string
  route?: string
  asNeeded = false
  instructions?: string
  additionalInstructions?: string

  duration?: number | null
  durationUnit?: string
  durationInDays = 0
  quantity?: number | null
  quantityUnit?: string
  quantityEnteredManually = false
  quantityUnitEnteredManually = false
  /** The next calculation, and only that one, keeps quantity and unit. */
  quantityEnteredViaEdit = false
  simpleDrugForm = false
  /** Its notes are shown. */
  showExtraInfo = false
  /** The order that it refills has no quantity, so the list asks for one. */
  isQuantityAsked = false

  /** The day that somebody has chosen. Without one the line begins with its encounter, whenever that is saved. */
  private start: Date | null | undefined = undefined
  /** As it was saved. */
  private stop: Date | null | undefined = undefined
  private before?: DrugOrderViewModel
  /** The saved order that it continues, as long as it follows another line in the place of that. */
  continues?: DrugOrderViewModel
  /** It gives what the order before it gives, whatever that becomes, until somebody chooses another dose or its day. */
  isRefill?: boolean
  /** Its start must be said outright. */
  tellsStart?: boolean
  /** Its last second, where that doesn't follow from start and duration. */
  autoExpireDate?: Date | null
  /** The same of a line that begins later, worked out anew by each save: it may move after one that failed. */
  toldEnd?: Date | null
  dateStopped?: Date | null
  /** On the first of a chain of orders that continue each other: their durations by unit, and the end of the last. */
  span: Readonly<Record<string, number>> = {}
  lastStopDate?: Date | null

  uuid?: string | null
  /** Saved on this device, but the server has not given it a `uuid` yet. */
  isNotSent?: boolean
  /** A history shows it although the tab's active orders lack it: these may be limited to the days of a program. */
  isUnlisted?: boolean
  /** Somebody has revised the order since it was marked, and the drug is still taken. */
  isRevisedMeanwhile?: boolean
  /** What the line was read from. */
  savedOrder?: DrugOrderRecord
  /** The unsent order that this line takes the place of. */
  replaces?: DrugOrderViewModel
  /** Of a revision with another dose: the refills that stay all the same. */
  spared?: readonly DrugOrderViewModel[]
  action?: DrugOrderRecord['action']
  previousOrderUuid?: string | null
  previousOrderDurationInDays?: number
  orderNumber?: number
  dateActivated?: DateValue
  encounterUuid?: string
  visit?: { readonly startDateTime?: DateValue }
  provider?: NamedRecord
  creatorName?: string
  voided?: boolean
  orderReasonConcept?: StopReason | null
  orderReasonText?: string | null
  orderAttributes: readonly OrderAttribute[] = []

  /** Whether a line of the order set that is being added is ticked. Others have no such mark, unless they were removed. */
  include?: boolean
  orderSetUuid?: string
  orderGroupUuid?: string
  sortWeight?: number

  /** What is being done with a listed line. One thing rules out the others. */
  mark?: Mark
  /** The stopped order, or the revision, that takes this one along: it makes no sense without the order before it. */
  stoppedWith?: DrugOrderViewModel
  orderReasonNotesEnabled = false

  /** Tells lines apart in a list: many have no `uuid`. */
  readonly key: number
  /** The name that a device gives to the order that is made of it. Of a line that is only shown none is made. */
  readonly localUuid?: string
  /** The date of its encounter, as long as the line goes by that. */
  readonly dated?: () => Date | null
  readonly config?: TreatmentConfig

  constructor(
    config?: TreatmentConfig,
    proto?: Partial<DrugOrderViewModel> | null,
    encounterDate?: () => Date | null,
    isObserved = true,
  ) {
    const options = config?.inputOptionsConfig
    Object.assign(this, proto)
    this.key = ++linesMade
    this.localUuid = isObserved ? generateUuid() : undefined
    this.config = config
    this.dated = encounterDate
    if (!proto && options?.defaultStartDate === false) this.start = null
    this.durationUnit ??= config?.getUsualDurationUnit()
    this.instructions = proto ? this.instructions : options?.defaultInstructions
    this.simpleDrugForm ||= Boolean(options?.simpleDrugForm)
    this.orderAttributes = attributesOf(config?.orderAttributes ?? [])
    this.showExtraInfo = false
    const { dose, doseFraction } = this.uniformDosingType
    if (dose && !doseFraction)
      this.uniformDosingType = { ...this.uniformDosingType, ...destructureReal(dose, config?.getDoseFractions() ?? []) }
    if (isObserved) model(this, { key: false, localUuid: false, config: false, encounterDate: false })
  }

  /** An order of a stored encounter must come through `drugOrdersOf`: one that is not sent has no dates of its own. */
  static createFromContract(order: object, config?: TreatmentConfig): DrugOrderViewModel {
    return new DrugOrderViewModel(config).read(order)
  }

  /** For lists that only show it: observing a line costs several times as much as reading it. */
  static forDisplay(order: object, config?: TreatmentConfig): DrugOrderViewModel {
    return new DrugOrderViewModel(config, null, undefined, false).read(order)
  }

  toRecord(): DrugOrder {
    // What has ended already, or is to, can't be ended by others meanwhile.
    const isEnded = !this.follows?.isActive() || this.follows.dateStopped
    const follows = isEnded ? undefined : this.follows?.nameOnDevice
    const order = DrugOrder.create({ ...DrugOrder.createFromUIObject(this), follows, localUuid: this.localUuid })
    return this.replaces?.savedOrder ? DrugOrder.create(replacementOf(this.replaces.savedOrder, order)) : order
  }

  /** What the implementation's scripts see of the line. */
  toPlain(): object {
    const {
      before,
      config,
      continues,
      dated,
      localUuid,
      replaces,
      savedOrder,
      spared,
      start,
      stop,
      stoppedWith,
      ...fields
    } = this
    const { doseUnits, encounterDate, isBeingEdited, isMarkedForDiscontinue } = this
    const { effectiveStartDate, effectiveStopDate, scheduledDate } = this
    const times = { effectiveStartDate, effectiveStopDate, encounterDate, scheduledDate }
    return { ...fields, ...times, doseUnits, isBeingEdited, isMarkedForDiscontinue }
  }

  /** The name of the order that it was read from, or that is made of it. */
  get nameOnDevice(): string | undefined {
    const order = this.savedOrder ?? this.replaces?.savedOrder
    return order ? nameOnDevice(order) : this.localUuid
  }

  copy(config = this.config, encounterDate?: () => Date | null): DrugOrderViewModel {
    return new DrugOrderViewModel(config, this, encounterDate)
  }

  /** A new order that continues this one, or the one that ends with the given second. */
  refill(existingOrderStopDate?: Date | null, day?: Date | null): DrugOrderViewModel {
    return refillOf<DrugOrderViewModel>(this, existingOrderStopDate, day)
  }

  revise(config = this.config, day?: Date | null): DrugOrderViewModel {
    return revisionOf<DrugOrderViewModel>(this, config, day)
  }

  cloneForEdit(config = this.config): DrugOrderViewModel {
    return editableCopyOf<DrugOrderViewModel>(this, config)
  }

  /** The order that it was to revise is gone: it is saved like a drug that was typed. */
  becomeNew(): void {
    Object.assign(this, OF_ITS_OWN, { action: undefined })
  }

  /** What "now" is to this line. A page may stay open for days, in which drugs begin and run out. */
  get encounterDate(): Date {
    return this.dated?.() ?? passingTime()
  }

  get isNewOrderSet(): boolean {
    return this.include !== undefined
  }

  /** It is open in the form, or the form holds a copy of it. */
  get isBeingEdited(): boolean {
    return this.mark === 'edited'
  }

  /** It is not saved yet, and takes the place of an order that is. */
  get isRevision(): boolean {
    return !this.savedOrder && Boolean(this.previousOrderUuid || this.replaces)
  }

  get isMarkedForDiscontinue(): boolean {
    return this.mark === 'toStop'
  }

  /** The new line before it that was removed. This one moves up, but not to before the day of that. */
  private get removed(): DrugOrderViewModel | undefined {
    const { before } = this
    return before?.include === false && !before.isRevision ? before : undefined
  }

  /** The order that it continues, or that ends on its first day. */
  get follows(): DrugOrderViewModel | undefined {
    return this.removed ? this.removed.follows : this.before
  }

  set follows(order: DrugOrderViewModel | undefined) {
    this.before = order
  }

  get effectiveStartDate(): Date | null {
    const { encounterDate: now, follows, removed, start } = this
    const first = removed?.effectiveStartDate
    return beginOf({ start, follows }, first && first > now ? first : now)
  }

  set effectiveStartDate(start: Date | null | undefined) {
    this.start = start
  }

  get hasChosenStart(): boolean {
    return this.start !== undefined
  }

  /** Today is no choice: who chooses it has the line begin with its encounter. */
  startOn(day: Date | null): void {
    const isToday = day && DateUtil.isSameDate(day, this.encounterDate) && day <= this.encounterDate
    this.start = isToday ? undefined : day
    this.follows = undefined
    this.continues = undefined
  }

  /** A chosen day counts whole, also when an earlier order of the drug ends on it. */
  get effectiveStopDate(): Date | null {
    if (this.stop !== undefined) return this.stop
    const [begin, days] = [this.start ?? this.effectiveStartDate, this.daysTaken]
    return this.autoExpireDate ?? (begin && days ? endAfter(begin, days) : null)
  }

  set effectiveStopDate(stop: Date | null | undefined) {
    this.stop = stop
  }

  /** When it is to begin, unless it does so with its encounter. */
  get scheduledDate(): Date | null {
    const { effectiveStartDate: begin, encounterDate, savedOrder, tellsStart } = this
    const isNow = begin && begin <= encounterDate && DateUtil.isSameDate(begin, DateUtil.now())
    return savedOrder || tellsStart || !isNow ? begin : null
  }

  get doseUnits(): string | undefined {
    return (this.isUniformDosingType() ? this.uniformDosingType : this.variableDosingType).doseUnits
  }

  set doseUnits(doseUnits: string | undefined) {
    if (this.isUniformDosingType()) this.uniformDosingType = { ...this.uniformDosingType, doseUnits }
    else this.variableDosingType = { ...this.variableDosingType, doseUnits }
  }

  /** What a drug's form has brought goes with the drug: no cream is injected because an injection was chosen first. */
  changeDrug(drug: DrugOrderViewModel['drug']): void {
    const [earlier, defaults] = [this.defaultsFor(this.drug), this.defaultsFor(drug)]
    this.drug = drug
    if (defaults || this.doseUnits === earlier?.doseUnits) this.doseUnits = defaults?.doseUnits
    if (defaults || this.route === earlier?.route) this.route = defaults?.route
  }

  isFrequencyType(type: DosingType): boolean {
    return this.frequencyType === type
  }

  isUniformDosingType(): boolean {
    return this.isFrequencyType('uniform')
  }

  isVariableDosingType(): boolean {
    return this.isFrequencyType('variable')
  }

  /** The other kind of dosing is emptied; only its units come along. */
  setFrequencyType(type: DosingType): void {
    const { doseUnits } = type === 'variable' ? this.uniformDosingType : this.variableDosingType
    this.frequencyType = type
    if (type === 'variable') this.uniformDosingType = {}
    else this.variableDosingType = {}
    if (doseUnits) this.doseUnits = doseUnits
  }

  toggleFrequency(): void {
    this.setFrequencyType(this.isUniformDosingType() ? 'variable' : 'uniform')
  }

  /** Neither a dose, nor its units, nor how often. */
  isCurrentDosingTypeEmpty(): boolean {
    return !Object.values(this.isUniformDosingType() ? this.uniformDosingType : this.variableDosingType).some(Boolean)
  }

  isVariableDoseEmpty(dosing: VariableDosing): boolean {
    return !dosesOfDay(dosing).some(Boolean)
  }

  setQuantityEnteredManually(): void {
    this.quantityEnteredManually = true
  }

  setQuantityUnitEnteredManually(): void {
    this.quantityUnitEnteredManually = true
  }

  toggleExtraInfo(): void {
    this.showExtraInfo = !this.showExtraInfo
  }

  /** Folds the fraction into the dose. */
  setUniformDoseFraction(): void {
    if (!this.isUniformDosingType()) return
    const { doseFraction, ...dosing } = this.uniformDosingType
    this.uniformDosingType = { ...dosing, dose: calculateUniformDose(this.uniformDosingType) }
  }

  private get daysTaken(): number {
    return daysOf(this.duration, this.durationUnit, this.config?.durationUnits)
  }

  calculateDurationInDays(): void {
    this.durationInDays = this.daysTaken
  }

  calculateDurationUnit(): void {
    this.durationUnit = defaultDurationUnitOf(this) ?? this.durationUnit
  }

  calculateQuantityAndUnit(): void {
    this.calculateDurationInDays()
    const isKept = this.quantityEnteredViaEdit
    if (!this.quantityEnteredManually && !isKept) this.quantity = quantityOf(this)
    if (!this.quantityUnitEnteredManually && !(isKept && this.quantityUnit)) this.quantityUnit = this.doseUnits
    this.quantityEnteredViaEdit = false
  }

  /** For a listed line. None follows from a cream without a dose, so that keeps what it had. */
  updateQuantity(): void {
    const { quantity, quantityUnit } = this
    this.calculateQuantityAndUnit()
    if (!this.quantity) Object.assign(this, { quantity: quantity || 0, quantityUnit })
  }

  /** The end follows from start and duration again, whatever it was. Without a duration there is none. */
  calculateEffectiveStopDate(): void {
    this.calculateDurationInDays()
    this.stop = undefined
    this.autoExpireDate = null
  }

  /** A line that is made of this one has times of its own. */
  clearTimes(): void {
    this.start = undefined
    this.follows = undefined
    this.continues = undefined
    this.tellsStart = undefined
    this.calculateEffectiveStopDate()
  }

  /** Takes over what the patient is to take. */
  takeDoseOf({ frequencyType, uniformDosingType, variableDosingType, writtenDose, route }: DrugOrderViewModel): void {
    Object.assign(this, { frequencyType, uniformDosingType, variableDosingType, writtenDose, route })
    this.quantityEnteredManually = false
    this.quantityUnitEnteredManually = false
    this.updateQuantity()
  }

  /** One that is to end on a later day counts until then. */
  isStopped(): boolean {
    return isStopped(this, this.encounterDate)
  }

  /** It is the stop of another order. */
  discontinued(): boolean {
    return this.action === 'DISCONTINUE'
  }

  /** A stop that is being entered, or was taken back, doesn't count. */
  isDiscontinuedOrStopped(): boolean {
    return (this.isStopped() || this.discontinued()) && this.mark !== 'toStop' && this.mark !== 'kept'
  }

  isActive(): boolean {
    return !this.isDiscontinuedOrStopped() && (!this.effectiveStopDate || this.effectiveStopDate >= this.encounterDate)
  }

  isScheduled(): boolean {
    return !this.isDiscontinuedOrStopped() && Boolean(this.scheduledDate && this.scheduledDate > this.encounterDate)
  }

  overlappingScheduledWith(other: DrugOrderViewModel): boolean {
    return overlap(this, other)
  }

  getOrderAttributesAsObs() {
    return attributeObservations(this.orderAttributes, this.uuid)
  }

  getDisplayName(): string | undefined {
    return this.drugNameDisplay || texts.constructDrugNameDisplay(this.drug)
  }

  getDrugOrderName(showDrugForm?: boolean): string | undefined {
    return showDrugForm ? this.getDisplayName() : this.drugNonCoded || this.drug?.name || this.concept?.name
  }

  getFrequency(): string {
    return texts.textOf(this.isUniformDosingType() && this.uniformDosingType.frequency)
  }

  getDurationAndDurationUnits(): string {
    return this.duration ? `${this.duration} ${texts.textOf(this.durationUnit)}` : ''
  }

  getDoseInformation(): string {
    return texts.doseInformation(this)
  }

  getDoseAndUnits(): string {
    return texts.doseAndUnits(this)
  }

  getQuantityWithUnit(): string {
    return texts.quantityWithUnit(this)
  }

  getSpanDetails(): string {
    return texts.spanDetails(this)
  }

  getDescription(): string {
    return texts.description(this, { route: true, duration: true })
  }

  getDescriptionWithoutRoute(): string {
    return texts.description(this, { route: false, duration: true })
  }

  getDescriptionWithoutDuration(): string {
    return texts.description(this, { route: true, duration: false }).trimEnd()
  }

  getDescriptionWithoutRouteAndDuration(): string {
    return texts.description(this, { route: false, duration: false }).trimEnd()
  }

  getDescriptionWithQuantity(): string {
    return texts.descriptionWithQuantity(this)
  }

  private defaultsFor(drug: DrugOrderViewModel['drug']) {
    const { doseUnits = [], inputOptionsConfig, routes = [] } = this.config ?? {}
    const defaults = drug?.form ? inputOptionsConfig?.drugFormDefaults?.[drug.form] : undefined
    const known = (list: readonly Named[], wanted?: string) => list.find(({ name }) => name === wanted)?.name
    return defaults && { doseUnits: known(doseUnits, defaults.doseUnits), route: known(routes, defaults.route) }
  }

  private read(order: object): this {
    Object.assign(this, lineFieldsOf(order, this.config) satisfies Partial<DrugOrderViewModel>)
    this.dosage = this.getDoseAndUnits()
    return this
  }
}
