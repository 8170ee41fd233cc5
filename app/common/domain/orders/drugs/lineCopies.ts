import type { DrugOrderRecord } from '../../../records/encounter'
import type { DateValue } from '../../../util/dates/dateUtil'
import type { UniformDosing } from '../dose'
import { overAfter } from './drugTimes'
import type { Mark } from './line'
import { daysOf } from './lineArithmetic'
import { type Prescribed, savedNameOf } from './lineTexts'
import { quantityUnitIn, type TreatmentConfig } from './treatmentConfig'

/** What tells a line from those that are made of it. */
interface Copied<Line> extends Prescribed {
  uuid?: string | null
  action?: DrugOrderRecord['action']
  dateActivated?: DateValue
  dateStopped?: Date | null
  isNotSent?: boolean
  savedOrder?: DrugOrderRecord
  replaces?: Line
  previousOrderUuid?: string | null
  previousOrderDurationInDays?: number
  include?: boolean
  mark?: Mark
  drugNameDisplay?: string
  reverseSynced?: boolean
  uniformDosingType: UniformDosing
  doseUnits: string | undefined
  quantity?: number | null
  quantityUnit?: string
  quantityEnteredViaEdit: boolean
  readonly duration?: number | null
  readonly durationUnit?: string
  effectiveStartDate: Date | null
  follows?: Line
  readonly encounterDate: Date
  readonly dated?: () => Date | null
  readonly config?: TreatmentConfig
  copy(config?: TreatmentConfig, encounterDate?: () => Date | null): Line
  changeDrug(drug: Prescribed['drug']): void
  clearTimes(): void
}

export const NOT_STOPPED = { dateStopped: null, orderReasonConcept: null, orderReasonText: null } as const

/**
 * A copy that is going to be an order of its own. It begins with its encounter.
 * @param day The day that entries are dated back to.
 */
function nextOrderOf<Line extends Copied<Line>>(source: Line, config?: TreatmentConfig, day?: Date | null): Line {
  const copy = source.copy(config, day ? () => day : source.dated)
  copy.clearTimes()
  copy.uuid = undefined
  copy.dateActivated = undefined
  copy.isNotSent = undefined
  copy.savedOrder = undefined
  copy.include = undefined
  if (copy.dateStopped) Object.assign(copy, NOT_STOPPED)
  if (copy.reverseSynced) {
    copy.uniformDosingType = {}
    copy.quantity = undefined
    copy.quantityUnit = undefined
    copy.doseUnits = undefined
    copy.changeDrug(copy.drug)
    copy.reverseSynced = false
  }
  copy.quantityUnit ||= quantityUnitIn(copy.config)
  return copy
}

/** In no other order's place. */
export const OF_ITS_OWN = { orderGroupUuid: undefined, previousOrderUuid: undefined, replaces: undefined } as const

const AS_NEW = {
  ...NOT_STOPPED,
  ...OF_ITS_OWN,
  action: 'NEW',
  isQuantityAsked: false,
  isRefill: true,
  quantityEnteredViaEdit: false,
  mark: undefined,
  spared: undefined,
  stoppedWith: undefined,
} as const

export function refillOf<Line extends Copied<Line>>(
  source: Line,
  existingOrderStopDate?: Date | null,
  day?: Date | null,
): Line {
  const refill: Line = Object.assign(nextOrderOf(source, source.config, day), AS_NEW)
  if (!existingOrderStopDate) refill.follows = source
  else if (existingOrderStopDate >= refill.encounterDate) refill.effectiveStartDate = overAfter(existingOrderStopDate)
  return refill
}

export function revisionOf<Line extends Copied<Line>>(
  source: Line,
  config: TreatmentConfig | undefined,
  day?: Date | null,
): Line {
  const revision = nextOrderOf(source, config, day)
  revision.previousOrderDurationInDays = daysOf(source.duration, source.durationUnit, source.config?.durationUnits)
  // The server knows nothing of an unsent order: its replacement does what it would have done.
  if (source.isNotSent) revision.replaces = source
  else {
    revision.previousOrderUuid = source.uuid
    revision.action = 'REVISE'
  }
  revision.drugNameDisplay = savedNameOf(source)
  revision.quantityEnteredViaEdit = true
  revision.mark = 'edited'
  const { effectiveStartDate: start } = source
  // Among entries that are dated back, an order of that very moment must have begun.
  if (start && day && start >= day) revision.effectiveStartDate = overAfter(start)
  else if (start && start > revision.encounterDate) revision.effectiveStartDate = start
  return revision
}

export function editableCopyOf<Line extends Copied<Line>>(source: Line, config: TreatmentConfig | undefined): Line {
  const copy = source.copy(config, source.dated)
  copy.mark = 'edited'
  copy.quantityEnteredViaEdit = true
  copy.quantityUnit ||= quantityUnitIn(copy.config)
  return copy
}
