import { list, model } from '../../../page/model'
import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { DrugPlan } from './drugPlan'
import { lastSecondBefore, timeOver } from './drugTimes'
import { readsAsSameDrug, revises } from './identity'
import { endAfter, isCountedOtherwise } from './lineArithmetic'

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

  get lines(): Line[] {
    return [...this.treatments, ...this.orderSetTreatments]
  }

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

type Planned = 'activeAndScheduledDrugOrders' | 'encounterUuid' | 'newlyAddedTabTreatments'

/** The single drugs of every tab, then the ticked lines of their order sets. */
export function linesToSave({ newlyAddedTabTreatments }: Pick<Prescriptions, 'newlyAddedTabTreatments'>): Line[] {
  const tabs = Object.values(newlyAddedTabTreatments)
  return [...tabs.flatMap(({ treatments }) => [...treatments]), ...tabs.flatMap(({ included }) => included)]
}

/** What a consultation's prescriptions make of the patient's drugs. */
export const planOf = (consultation: Pick<Prescriptions, Planned>, entered = linesToSave(consultation)): DrugPlan =>
  new DrugPlan(consultation.activeAndScheduledDrugOrders, entered, order => waitsForPush(consultation, order))

/** Outside its own encounter an unsent order can only be stopped. */
export const waitsForPush = (
  { encounterUuid: present }: Pick<Prescriptions, 'encounterUuid'>,
  { isNotSent, encounterUuid }: Line,
): boolean => Boolean(isNotSent) && encounterUuid !== present

/**
 * A line without a scheduled date starts with its encounter, which may be of yesterday, or an hour old. It must not reach
 * back into an order of its drug that has ended since, nor before the order that it revises.
 */
function startAfterEarlier(line: Line, orders: readonly Line[], encounterDateTime: DateValue): void {
  const from = line.scheduledDate ?? DateUtil.parse(encounterDateTime)
  line.tellsStart ||= Boolean(from) && !DateUtil.isSameDate(line.effectiveStartDate, from)
  for (const order of from ? orders.filter(each => readsAsSameDrug(each, line)) : []) {
    const [start, over] = [line.effectiveStartDate, timeOver(order)]
    const hasEnded = over && Number(over) > Number(from) && over <= DateUtil.now() && DateUtil.isSameDate(over, start)
    if (revises(line, order)) line.tellsStart ||= Number(order.effectiveStartDate) > Number(from)
    else if (hasEnded) Object.assign(line, { tellsStart: true, follows: line.follows ?? order })
  }
}

/** Whether the server would work out another end than the line shows. */
function hasOwnEnd(line: Line, all: readonly Line[]): boolean {
  const { effectiveStartDate: start, effectiveStopDate: stop, durationInDays } = line
  // It counts the duration from the moment of saving, and would run the line into the one that follows it.
  const isFollowed = all.some(
    other => other !== line && readsAsSameDrug(other, line) && Number(other.effectiveStartDate) >= Number(stop),
  )
  const isShortened = start && durationInDays && Math.abs(Number(endAfter(start, durationInDays)) - Number(stop)) > 1000
  return Boolean(isFollowed || ((isShortened || isCountedOtherwise(line)) && stop && stop > DateUtil.now()))
}

const startOf = ({ effectiveStartDate }: Line) => Number(effectiveStartDate)

/**
 * Fills `newlyAddedTreatments`, and says outright the dates that the server would work out otherwise than shown.
 * @param runOut The orders that have ended since the encounter began.
 */
export function gatherTreatments(consultation: Prescriptions, runOut: readonly Line[]): void {
  const { activeAndScheduledDrugOrders: saved, encounterDateTime } = consultation
  const entered = linesToSave(consultation)
  const moved = [...planOf(consultation).moved]
  const lines = [...entered, ...moved.map(([, line]) => line)]
  for (const line of lines) {
    line.calculateDurationInDays()
    startAfterEarlier(line, [...runOut, ...saved], encounterDateTime)
    const over = timeOver(line)
    const end = over && hasOwnEnd(line, [...lines, ...saved]) ? lastSecondBefore(over) : null
    // What begins now begins later when the save is tried again, but ends as the first try has said.
    const isAhead = line.isScheduled()
    line.toldEnd = isAhead ? end : null
    if (!isAhead) line.autoExpireDate ||= end
  }
  // The server takes them one after the other. What is put off makes room for the order before it, the last one first.
  const ahead = saved.filter(order => order.isScheduled())
  const changed = entered.flatMap(line =>
    ahead.flatMap(order => (revises(line, order) ? [[order, line] as const] : [])),
  )
  const first = [...moved, ...changed]
    .filter(([order, line]) => startOf(line) > startOf(order))
    .map(([, line]) => line)
    .sort((one, next) => startOf(next) - startOf(one))
  consultation.newlyAddedTreatments = [...first, ...lines.filter(line => !first.includes(line))]
}
