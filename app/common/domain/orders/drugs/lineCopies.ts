import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import type { UniformDosing } from '../dose'
import type { Mark } from './line'
import { type Prescribed, savedNameOf } from './lineTexts'
import { quantityUnitIn, type TreatmentConfig } from './treatmentConfig'

/** What tells a line from those that are made of it. */
interface Copied<Line> extends Prescribed {
  uuid?: string | null
  action?: DrugOrderRecord['action']
  dateActivated?: DateValue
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
  effectiveStartDate: Date | null
  scheduledDate?: Date | null
  readonly effectiveStopDate?: Date | null
  readonly durationInDays: number
  readonly encounterDate: Date
  readonly config?: TreatmentConfig
  copy(config?: TreatmentConfig): Line
  changeDrug(drug: Prescribed['drug']): void
  calculateDurationInDays(): void
  renewEnd(): void
}

/** A copy that is going to be an order of its own. */
function successorOf<Line extends Copied<Line>>(source: Line, config?: TreatmentConfig): Line {
  const copy = source.copy(config)
  copy.uuid = undefined
  copy.dateActivated = undefined
  copy.isNotSent = undefined
  copy.savedOrder = undefined
  copy.include = undefined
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

const AS_NEW = {
  action: 'NEW',
  autoExpireDate: null,
  dateStopped: null,
  isQuantityAsked: false,
  mark: undefined,
  orderGroupUuid: undefined,
  orderReasonConcept: null,
  orderReasonText: null,
  previousOrderUuid: undefined,
  replaces: undefined,
} as const

/** @param day The day that entries are dated back to. */
export function refillOf<Line extends Copied<Line>>(
  source: Line,
  existingOrderStopDate?: Date | null,
  day?: Date | null,
): Line {
  const refill: Line = Object.assign(successorOf(source), AS_NEW)
  const stop = existingOrderStopDate ?? source.effectiveStopDate
  const from = day ?? source.encounterDate
  const follows = stop && stop >= from
  refill.effectiveStartDate = follows ? DateUtil.addSeconds(stop, 1) : from
  // Also where this start is past: unscheduled, it would begin when it is saved.
  if (follows || day) refill.scheduledDate = refill.effectiveStartDate
  refill.renewEnd()
  return refill
}

/** @param day The day that entries are dated back to. */
export function revisionOf<Line extends Copied<Line>>(
  source: Line,
  config: TreatmentConfig | undefined,
  day?: Date | null,
): Line {
  const revision = successorOf(source, config)
  source.calculateDurationInDays()
  revision.previousOrderDurationInDays = source.durationInDays
  // The server knows nothing of an unsent order: its replacement does what it would have done.
  if (source.isNotSent) revision.replaces = source
  else {
    revision.previousOrderUuid = source.uuid
    revision.action = 'REVISE'
  }
  revision.drugNameDisplay = savedNameOf(source)
  revision.quantityEnteredViaEdit = true
  revision.mark = 'edited'
  const { effectiveStartDate: start } = revision
  if (day) {
    // The revised order ends a second before that, and must have begun.
    revision.effectiveStartDate = start && start >= day ? DateUtil.addSeconds(start, 1) : day
    revision.scheduledDate = revision.effectiveStartDate
  } else if (start && start <= source.encounterDate) revision.effectiveStartDate = source.encounterDate
  return revision
}

export function editableCopyOf<Line extends Copied<Line>>(source: Line, config: TreatmentConfig | undefined): Line {
  const copy = source.copy(config)
  copy.mark = 'edited'
  copy.quantityEnteredViaEdit = true
  copy.quantityUnit ||= quantityUnitIn(copy.config)
  // The start may have been moved behind another order, to a moment that has passed since.
  copy.scheduledDate = source.scheduledDate
  return copy
}
