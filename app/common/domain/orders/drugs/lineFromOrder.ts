import type { NamedRecord } from '../../../records/common'
import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { dosesOfDay, numberIn } from '../dose'
import { type Administration, administrationOf, endsByStop } from './administration'
import { overAfter } from './drugTimes'
import { unitOf } from './lineArithmetic'
import { type Prescribed, savedNameOf } from './lineTexts'
import { attributesOf, type OrderAttribute } from './orderAttributes'
import type { TreatmentConfig } from './treatmentConfig'

/** What is read of an order besides the fields that a line takes over as they are. */
interface SavedOrder extends Prescribed {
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
  readonly autoExpireDate?: DateValue
  readonly dateStopped?: DateValue
  readonly duration?: number | null
  readonly durationUnits?: string
  readonly effectiveStartDate?: DateValue
  readonly effectiveStopDate?: DateValue
  readonly orderAttributes?: OrderAttribute[] | null
  readonly orderGroup?: { readonly uuid?: string; readonly orderSet?: NamedRecord | null } | null
  readonly orderNumber?: string | null
  readonly retired?: boolean
  readonly sortWeight?: number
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
] as const

type Dosing = NonNullable<SavedOrder['dosingInstructions']>

function dosesOf({ dose, doseUnits, frequency }: Dosing, administration: Administration) {
  if (frequency || dose) return { uniformDosingType: { dose, doseUnits, frequency: frequency || undefined } }
  if (dosesOfDay(administration).some(Boolean)) {
    const { morningDose, afternoonDose, eveningDose } = administration
    return {
      frequencyType: 'variable' as const,
      variableDosingType: { morningDose, afternoonDose, eveningDose, doseUnits },
    }
  }
  const units = administration.doseUnits
  const writtenDose = administration.dose ? { dose: administration.dose, doseUnits: units } : undefined
  return {
    reverseSynced: true,
    writtenDose,
    uniformDosingType: { dose: writtenDose && numberIn(writtenDose), doseUnits: units },
  }
}

function dosingOf(dosing: Dosing) {
  const administration = administrationOf(dosing.administrationInstructions)
  return {
    ...dosesOf(dosing, administration),
    asNeeded: Boolean(dosing.asNeeded),
    route: dosing.route,
    instructions: administration.instructions,
    additionalInstructions: administration.additionalInstructions,
    quantity: dosing.quantity,
    quantityUnit: dosing.quantityUnits,
  }
}

function datesOf(order: SavedOrder, config: TreatmentConfig | undefined) {
  const [start, stop] = [order.effectiveStartDate, order.effectiveStopDate].map(DateUtil.parse)
  return {
    ...(start && { effectiveStartDate: start }),
    effectiveStopDate: stop,
    dateStopped: DateUtil.parse(order.dateStopped) ?? (stop && endsByStop(order) ? overAfter(stop) : undefined),
    durationUnit: unitOf(order, config?.durationUnits),
  }
}

const groupOf = ({ orderGroup, sortWeight }: SavedOrder) =>
  orderGroup && { orderGroupUuid: orderGroup.uuid, orderSetUuid: orderGroup.orderSet?.uuid, sortWeight }

/** What a saved order says, under the names that a line has for it. */
export function lineFieldsOf(record: object, config: TreatmentConfig | undefined) {
  const order: SavedOrder = record
  return {
    ...Object.fromEntries(TAKEN_OVER.map(name => [name, (record as Record<string, unknown>)[name]])),
    ...dosingOf(order.dosingInstructions ?? {}),
    ...datesOf(order, config),
    ...groupOf(order),
    savedOrder: record as DrugOrderRecord,
    orderNumber: Number.parseInt(String(order.orderNumber).replace('ORD-', ''), 10) || undefined,
    isNonCodedDrug: Boolean(order.drugNonCoded),
    drugNameDisplay: savedNameOf(order),
    orderAttributes: config
      ? attributesOf(config.orderAttributes, order.orderAttributes)
      : (order.orderAttributes ?? []),
    isDrugRetired: order.retired,
  }
}
