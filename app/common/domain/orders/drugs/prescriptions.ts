import { list, model } from '../../../page/model'
import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { readsAsSameDrug, revises } from './identity'
import { isCountedOtherwise } from './lineArithmetic'

/** The order set that is being looked for, or has been added. */
class NewOrderSet {
  searchQuery = ''
  date: Date | null = null
  name?: string
  uuid?: string

  constructor() {
    model(this)
  }
}

/** What has been prescribed on one medication tab and is not saved yet. */
export class TabBucket {
  readonly treatments = list<Line>()
  readonly orderSetTreatments = list<Line>()
  readonly newOrderSet = new NewOrderSet()

  /** The lines of the order set that are ticked. */
  get included(): Line[] {
    return this.orderSetTreatments.filter(({ include, orderSetUuid }) => include || !orderSetUuid)
  }
}

/** The part of a consultation that the medication tabs write. */
export interface Prescriptions {
  readonly encounterUuid?: string | null
  readonly encounterDateTime?: DateValue
  readonly isSaveInDoubt?: boolean
  newlyAddedTabTreatments: Readonly<Record<string, TabBucket>>
  /** As the tab that was opened last has read them. */
  activeAndScheduledDrugOrders: Line[]
  discontinuedDrugs: Line[]
  /** By the `uuid` of the order. */
  drugOrdersWithUpdatedOrderAttributes: Readonly<Record<string, Line>>
  /** What a save sends: both are made anew for each. */
  newlyAddedTreatments: Line[]
  removableDrugs: DrugOrderRecord[]
}

/** The single drugs of every tab, then the ticked lines of their order sets. */
export function linesToSave({ newlyAddedTabTreatments }: Pick<Prescriptions, 'newlyAddedTabTreatments'>): Line[] {
  const tabs = Object.values(newlyAddedTabTreatments)
  return [...tabs.flatMap(({ treatments }) => [...treatments]), ...tabs.flatMap(({ included }) => included)]
}

/** Nobody could take a drug that was not saved: one that has waited for that over midnight lasts from now on. */
function startToday(line: Line): void {
  const { autoExpireDate, effectiveStartDate: start, scheduledDate } = line
  if (scheduledDate || !start || start >= DateUtil.today()) return
  line.effectiveStartDate = DateUtil.now()
  // Otherwise another order follows it.
  if (!autoExpireDate) line.renewEnd()
}

/**
 * A line without a scheduled date starts with its encounter, which may be an hour old. It must not reach back into an
 * order of its drug that has ended since, nor before the order that it revises.
 */
function startAfterEarlier(line: Line, orders: readonly Line[], encounterDateTime: DateValue): void {
  const from = line.scheduledDate ?? DateUtil.parse(encounterDateTime)
  for (const order of orders) {
    const [start, stop] = [line.effectiveStartDate, order.effectiveStopDate]
    if (!from || !start || !readsAsSameDrug(order, line)) continue
    if (revises(line, order)) {
      if (Number(order.effectiveStartDate) > Number(from)) line.scheduledDate = start
    } else if (stop && stop >= from && stop < DateUtil.now() && DateUtil.isSameDate(stop, start)) {
      if (stop >= start) line.effectiveStartDate = DateUtil.addSeconds(stop, 1)
      line.scheduledDate = line.effectiveStartDate
    }
  }
}

/**
 * Fills `newlyAddedTreatments`, and says outright the dates that the server would work out otherwise than shown.
 * @param runOut The orders that have ended since the encounter began.
 */
export function gatherTreatments(consultation: Prescriptions, runOut: readonly Line[]): void {
  const { activeAndScheduledDrugOrders, encounterDateTime, isSaveInDoubt } = consultation
  const lines = linesToSave(consultation)
  // What the server may have got by then has begun.
  if (!isSaveInDoubt) for (const line of lines) startToday(line)
  const all = [...lines, ...activeAndScheduledDrugOrders]
  for (const line of lines) {
    const { effectiveStartDate: start, effectiveStopDate: stop } = line
    if (encounterDateTime && !DateUtil.isSameDate(start, encounterDateTime)) line.scheduledDate = start
    startAfterEarlier(line, [...runOut, ...activeAndScheduledDrugOrders], encounterDateTime)
    // The server counts the duration from the moment of saving, and would run the line into the one that follows it.
    const isFollowed = all.some(
      other => readsAsSameDrug(other, line) && Number(other.effectiveStartDate) > Number(stop),
    )
    if (stop && (isFollowed || (isCountedOtherwise(line) && stop > DateUtil.now()))) line.autoExpireDate = stop
  }
  consultation.newlyAddedTreatments = lines
}
