import type { NamedRecord } from '../../../records/common'
import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { dosesOfDay, numberIn, type VariableDosing } from '../dose'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { savedNameOf } from './lineTexts'
import { attributesOf, type OrderAttribute } from './orderAttributes'

/** What is read of an order besides the fields that a line takes over as they are. */
interface SavedOrder {
  readonly dosingInstructions?: {
    readonly administrationInstructions?: string | null
    readonly asNeeded?: boolean | null
    readonly dose?: number | null
    readonly doseUnits?: string
    readonly frequency?: string | false | null
    readonly quantity?: number | null
    readonly quantityUnits?: string
    readonly route?: string
  } | null
  readonly dateStopped?: DateValue
  readonly durationUnits?: string
  readonly effectiveStartDate?: DateValue
  readonly effectiveStopDate?: DateValue
  readonly orderAttributes?: OrderAttribute[] | null
  readonly orderGroup?: { readonly uuid?: string; readonly orderSet?: NamedRecord | null } | null
  readonly orderNumber?: string | null
  readonly retired?: boolean
  readonly sortWeight?: number
}

interface Administration extends VariableDosing {
  readonly additionalInstructions?: string
  readonly dose?: string | number
  readonly instructions?: string
}

const TAKEN_OVER = [
  'action',
  'concept',
  'creatorName',
  'dateActivated',
  'drug',
  'drugNonCoded',
  'duration',
  'encounterUuid',
  'isNotSent',
  'orderReasonConcept',
  'orderReasonText',
  'previousOrderUuid',
  'provider',
  'uuid',
  'visit',
  'voided',
] as const satisfies readonly (keyof Line)[]

/** Other programs write plain sentences here: those are notes. */
function administrationOf(text: string | null | undefined): Administration {
  try {
    const read: unknown = JSON.parse(text || '{}')
    return read && typeof read === 'object' ? read : {}
  } catch {
    return { additionalInstructions: text ?? undefined }
  }
}

function readDosing(line: Line, dosing: NonNullable<SavedOrder['dosingInstructions']>): void {
  const administration = administrationOf(dosing.administrationInstructions)
  const { dose, doseUnits, frequency } = dosing
  const { morningDose, afternoonDose, eveningDose } = administration
  if (frequency || dose) line.uniformDosingType = { dose, doseUnits, frequency: frequency || undefined }
  else if (dosesOfDay(administration).some(Boolean)) {
    line.frequencyType = 'variable'
    line.variableDosingType = { morningDose, afternoonDose, eveningDose, doseUnits }
  } else {
    line.reverseSynced = true
    const units = administration.doseUnits
    line.writtenDose = administration.dose ? { dose: administration.dose, doseUnits: units } : undefined
    line.uniformDosingType = { dose: line.writtenDose && numberIn(line.writtenDose), doseUnits: units }
  }
  line.asNeeded = Boolean(dosing.asNeeded)
  line.route = dosing.route
  line.instructions = administration.instructions
  line.additionalInstructions = administration.additionalInstructions
  line.quantity = dosing.quantity
  line.quantityUnit = dosing.quantityUnits
}

function readDates(line: Line, order: SavedOrder): void {
  const start = DateUtil.parse(order.effectiveStartDate)
  if (start) line.effectiveStartDate = start
  line.scheduledDate = start
  line.effectiveStopDate = DateUtil.parse(order.effectiveStopDate)
  line.dateStopped = DateUtil.parse(order.dateStopped)
  line.durationUnit = order.durationUnits
}

/** Fills a fresh line with what a saved order says. */
export function readOrder(line: Line, record: object): Line {
  const order: SavedOrder = record
  const fields = TAKEN_OVER.map(name => [name, (record as Record<string, unknown>)[name]])
  Object.assign(line, Object.fromEntries(fields))
  readDosing(line, order.dosingInstructions ?? {})
  readDates(line, order)
  line.savedOrder = record as DrugOrderRecord
  line.orderNumber = Number.parseInt(String(order.orderNumber).replace('ORD-', ''), 10) || undefined
  line.isNonCodedDrug = Boolean(line.drugNonCoded)
  line.drugNameDisplay = savedNameOf(line)
  line.orderAttributes = line.config
    ? attributesOf(line.config.orderAttributes, order.orderAttributes)
    : (order.orderAttributes ?? [])
  line.dosage = line.getDoseAndUnits()
  line.isDrugRetired = order.retired
  if (order.orderGroup) {
    line.orderGroupUuid = order.orderGroup.uuid
    line.orderSetUuid = order.orderGroup.orderSet?.uuid
    line.sortWeight = order.sortWeight
  }
  return line
}
