import type { UniformDosing } from '../../../common/domain/orders/dose'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import { model } from '../../../common/page/model'
import type { TypedNumber } from '../../../common/ui/inputs'
import type { DrugItem } from './drugSearchResult'
import { ENTRY_FIELDS, ENTRY_RULES, type EntryField, faultOf, isBegun, type NumberEntry } from './entryRules'

type Plain = 'additionalInstructions' | 'asNeeded' | 'instructions' | 'route'

/** One line while it is in the form. Each change works out at once what follows from it. */
export class EntryForm {
  /** What stands in a number field and is no number. */
  private unreadable: Readonly<Partial<Record<EntryField, string>>> = {}
  /** Something has been entered since the line came into the form. */
  private isChanged = false

  constructor(
    readonly line: Line,
    readonly config: TreatmentConfig,
    private readonly onEdit: () => void,
  ) {
    // The fraction of an earlier dose would be added to whatever is typed over its whole part.
    line.setUniformDoseFraction()
    if (!line.quantity) Object.assign(line, { quantityEnteredManually: false, quantityEnteredViaEdit: false })
    line.calculateQuantityAndUnit()
    model(this, { line: false, config: false, onEdit: false })
  }

  shownIn(field: EntryField): unknown {
    return this.unreadable[field] ?? ENTRY_RULES[field].value(this.line)
  }

  isShown(field: EntryField): boolean {
    return ENTRY_RULES[field].isShown?.(this.line, this.config) ?? true
  }

  isRequired(field: EntryField): boolean {
    return ENTRY_RULES[field].isRequired?.(this.line, this.config) ?? false
  }

  faultOf(field: EntryField): string | undefined {
    if (!this.isShown(field)) return undefined
    const [rule, value] = [ENTRY_RULES[field], this.shownIn(field)]
    return faultOf(value === 0 && rule.isZeroEmpty?.(this.line) ? null : value, this.isRequired(field), rule)
  }

  get firstFault(): EntryField | undefined {
    return ENTRY_FIELDS.find(field => this.faultOf(field))
  }

  get isBegun(): boolean {
    return isBegun(this.line) || Object.values(this.unreadable).some(Boolean)
  }

  /** Another line in the form would take something away that nobody has added yet. */
  get holdsEntry(): boolean {
    return this.isChanged && this.isBegun
  }

  /** A name stands in the field that was neither chosen nor accepted. */
  get isNameOpen(): boolean {
    const { concept, drug, drugNameDisplay, isNonCodedDrug } = this.line
    return Boolean(drugNameDisplay) && !drug?.uuid && !concept?.uuid && !isNonCodedDrug
  }

  get canAccept(): boolean {
    const { drug, drugNameDisplay, isBeingEdited } = this.line
    return !drug?.uuid && !isBeingEdited && Boolean(drugNameDisplay?.trim())
  }

  typeName(text: string): void {
    this.line.changeDrug(undefined)
    this.recalculate({ drugNameDisplay: text, concept: undefined })
  }

  onSelect({ drug, value }: DrugItem): void {
    this.change({ drugNameDisplay: value, isNonCodedDrug: false, drugNonCoded: undefined, concept: undefined })
    this.line.changeDrug({ name: drug.name, form: drug.dosageForm?.display, uuid: drug.uuid })
    this.line.calculateQuantityAndUnit()
  }

  /**
   * The typed name is that of a drug. A dose may be there by then, so its units and the route aren't replaced unseen. Nor
   * is an accepted name by that of a drug which has it as another name, and a strength that nobody has typed.
   */
  recognize(item: DrugItem): void {
    const { doseUnits, isNonCodedDrug, route } = this.line
    if (isNonCodedDrug && item.foundBy !== item.drug.name) return
    this.onSelect(item)
    if (doseUnits) this.setDoseUnits(doseUnits)
    if (route) this.set('route', route)
  }

  /** Takes the typed name as that of a drug which is not coded; a second press takes that back. */
  onAccept(): void {
    if (this.canAccept) this.change({ isNonCodedDrug: !this.line.isNonCodedDrug, concept: undefined })
  }

  toggleFrequency(): void {
    const { duration, quantity } = this.unreadable
    this.unreadable = { duration, quantity }
    this.line.toggleFrequency()
    this.recalculate({})
  }

  setNumber(field: NumberEntry, typed: TypedNumber): void {
    const { line } = this
    const value = typeof typed === 'string' ? null : typed
    this.unreadable = { ...this.unreadable, [field]: typeof typed === 'string' ? typed : undefined }
    if (field === 'quantity') {
      // Once it is emptied again, the next change works it out.
      if (typed === null) line.quantityEnteredManually = false
      else line.setQuantityEnteredManually()
      this.change({ quantity: value })
    } else if (field === 'duration') this.recalculate({ duration: value })
    else if (field === 'dose') this.setUniform({ dose: value, ...(value && value % 1 && { doseFraction: null }) })
    else this.recalculate({ variableDosingType: { ...line.variableDosingType, [field]: value } })
  }

  /** Of a dose that was typed with a fraction of its own, only the whole part stays, and the other way round. */
  setDoseFraction(doseFraction: UniformDosing['doseFraction']): void {
    const { dose } = this.line.uniformDosingType
    this.setUniform({ doseFraction, ...(doseFraction && dose && { dose: Math.floor(dose) || null }) })
  }

  setDoseUnits(doseUnits: string | undefined): void {
    this.recalculate({ doseUnits })
  }

  setFrequency(frequency: string | undefined): void {
    this.setUniform({ frequency })
    const { duration, durationUnit } = this.line
    // Two weeks stay two weeks, and don't become two days.
    if (duration && durationUnit) return
    this.line.calculateDurationUnit()
    this.line.calculateQuantityAndUnit()
  }

  setDurationUnit(durationUnit: string | undefined): void {
    this.recalculate({ durationUnit })
  }

  setQuantityUnit(quantityUnit: string | undefined): void {
    this.line.setQuantityUnitEnteredManually()
    this.change({ quantityUnit })
  }

  /** For the fields from which nothing follows. */
  set<Field extends Plain>(field: Field, value: Line[Field]): void {
    this.change({ [field]: value })
  }

  startOn(day: Date | null): void {
    this.line.startOn(day)
    this.change({})
  }

  /** The line as it is to be listed. */
  finish(): Line {
    const { line, config } = this
    line.drugNonCoded = line.isNonCodedDrug ? line.drugNameDisplay?.trim() : undefined
    if (line.drugNonCoded) {
      line.drugNameDisplay = line.drugNonCoded
      line.concept = config.nonCodedDrugconcept ?? line.concept
    }
    line.writtenDose = undefined
    line.quantity ||= 0
    line.quantityEnteredManually &&= line.quantity > 0
    line.setUniformDoseFraction()
    line.calculateEffectiveStopDate()
    return line
  }

  private setUniform(changes: UniformDosing): void {
    this.recalculate({ uniformDosingType: { ...this.line.uniformDosingType, ...changes } })
  }

  private recalculate(changes: Partial<Line>): void {
    this.change(changes)
    this.line.calculateQuantityAndUnit()
  }

  private change(changes: Partial<Line>): void {
    Object.assign(this.line, changes)
    this.isChanged = true
    this.onEdit()
  }
}
