import type { DrugOrderRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { calculateUniformDose, type UniformDosing, type VariableDosing, type WrittenDose } from './dose'
import { quantityUnitIn } from './drugs/treatmentConfig'

/** What goes from a line into its order as it is. */
type Carried =
  | 'action'
  | 'additionalInstructions'
  | 'asNeeded'
  | 'concept'
  | 'doseUnits'
  | 'drug'
  | 'drugNonCoded'
  | 'duration'
  | 'durationUnit'
  | 'instructions'
  | 'orderGroupUuid'
  | 'orderReasonConcept'
  | 'orderReasonText'
  | 'orderSetUuid'
  | 'previousOrderUuid'
  | 'quantity'
  | 'quantityUnit'
  | 'route'
  | 'sortWeight'

/** What a prescription line gives to the order that is made of it. */
export interface PrescriptionLine extends Readonly<Partial<Record<Carried, unknown>>> {
  readonly frequencyType?: string
  readonly uniformDosingType?: UniformDosing
  readonly variableDosingType?: VariableDosing
  readonly writtenDose?: WrittenDose
  readonly scheduledDate?: DateValue
  readonly autoExpireDate?: DateValue
  readonly toldEnd?: DateValue
  readonly dateStopped?: DateValue
  readonly config?: Parameters<typeof quantityUnitIn>[0]
}

const DOSING_INSTRUCTIONS_CLASS =
  'org.openmrs.module.zanvikemrapi.drugorder.dosinginstructions.FlexibleDosingInstructions'

const isUniform = ({ frequencyType }: PrescriptionLine) => frequencyType === 'uniform'
const isSet = (value: unknown) => value !== undefined && value !== null && value !== ''

function administrationInstructions(line: PrescriptionLine): string {
  const { morningDose, afternoonDose, eveningDose } = line.variableDosingType ?? {}
  const doses = line.frequencyType === 'variable' ? { morningDose, afternoonDose, eveningDose } : line.writtenDose
  return JSON.stringify({
    instructions: line.instructions,
    additionalInstructions: line.additionalInstructions,
    ...doses,
  })
}

function dosingInstructions(line: PrescriptionLine) {
  const uniform = isUniform(line) ? (line.uniformDosingType ?? {}) : {}
  return {
    dose: calculateUniformDose(uniform),
    doseUnits: line.doseUnits,
    route: line.route,
    frequency: Object.values(uniform).some(isSet) ? uniform.frequency : false,
    asNeeded: line.asNeeded,
    administrationInstructions: administrationInstructions(line),
    quantity: line.quantity,
    quantityUnits: line.quantityUnit || quantityUnitIn(line.config),
    numberOfRefills: 0,
  }
}

/** A drug order in the form in which it is saved and read back. */
export class DrugOrder implements DrugOrderRecord {
  declare readonly uuid?: string | null
  declare readonly action?: DrugOrderRecord['action']
  declare readonly voided?: boolean
  declare readonly previousOrderUuid?: string | null
  declare readonly effectiveStartDate?: DateValue
  declare readonly effectiveStopDate?: DateValue
  declare readonly dateStopped?: DrugOrderRecord['dateStopped']
  readonly [field: string]: unknown

  private constructor(record: object) {
    Object.assign(this, record)
  }

  static create(record: object): DrugOrder {
    return new DrugOrder(record)
  }

  /** The order that a new or changed line of a prescription is saved as. */
  static createFromUIObject(line: PrescriptionLine): DrugOrder {
    return new DrugOrder({
      careSetting: 'OUTPATIENT',
      drug: line.drug,
      drugNonCoded: line.drugNonCoded,
      orderType: 'Drug Order',
      dosingInstructionType: DOSING_INSTRUCTIONS_CLASS,
      dosingInstructions: dosingInstructions(line),
      duration: line.duration,
      durationUnits: line.durationUnit,
      scheduledDate: DateUtil.parse(line.scheduledDate),
      autoExpireDate: DateUtil.parse(line.toldEnd ?? line.autoExpireDate),
      previousOrderUuid: line.previousOrderUuid,
      action: line.action,
      orderReasonConcept: line.orderReasonConcept,
      orderReasonText: line.orderReasonText,
      dateStopped: DateUtil.parse(line.dateStopped),
      concept: line.concept,
      sortWeight: line.sortWeight,
      orderGroup: { uuid: line.orderGroupUuid, orderSet: { uuid: line.orderSetUuid } },
    })
  }

  isActiveOnDate(date: Date): boolean {
    const [start, stop] = [DateUtil.getDate(this.effectiveStartDate), DateUtil.getDate(this.effectiveStopDate)]
    return start <= date && date <= stop
  }

  getStatusOnDate(date: Date): 'active' | 'inactive' | 'stopped' {
    if (DateUtil.isSameDate(this.dateStopped, date)) return 'stopped'
    return this.isActiveOnDate(date) ? 'active' : 'inactive'
  }

  isActive(): boolean {
    return this.isActiveOnDate(DateUtil.today())
  }
}
