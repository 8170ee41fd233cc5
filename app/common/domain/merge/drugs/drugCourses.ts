import type { NamedRecord } from '../../../records/common'
import type { DrugOrderName, DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { saidInWords, withStop } from '../../orders/drugs/administration'
import { dateOf, lastSecondBefore, overAfter, wholeSecond } from '../../orders/drugs/drugTimes'
import { drugOrdersOf } from '../../orders/drugs/savedOrders'
import { changedBy, isNamed, isStop } from './drugOrderChanges'

const DOSING = ['doseUnits', 'route', 'frequency', 'asNeeded', 'quantityUnits']

const timeOf = (value: unknown) => dateOf(value)?.getTime()

const [SECOND, MINUTE] = [1000, 60_000]

function isSameMoment(one: unknown, other: unknown, within = SECOND): boolean {
  const [first, second] = [timeOf(one), timeOf(other)]
  return first === undefined || second === undefined ? first === second : Math.abs(first - second) < within
}

/** A typed name is the same in any letters. */
const drugOf = ({ concept, drug, drugNonCoded }: DrugOrderName) =>
  drug?.uuid || drugNonCoded?.toLowerCase() || (concept as Partial<NamedRecord> | null | undefined)?.uuid

/** Whether the server takes two orders for one drug, which it gives once at a time. */
export const isSameDrugAtServer = (one: DrugOrderName, other: DrugOrderName) =>
  Boolean(drugOf(one)) && drugOf(one) === drugOf(other)

/** What the patient is to take each time, however the server writes it. */
function doseOf(order: DrugOrderRecord): string {
  const { dosingInstructions: dosing, commentToFulfiller } = order
  const texts = [commentToFulfiller, ...DOSING.map(field => dosing?.[field])].map(text => text || null)
  return JSON.stringify([Number(dosing?.dose) || 0, texts, saidInWords(order)])
}

/** That, for how long, and how much is handed out for it. */
function dosingOf(order: DrugOrderRecord): string {
  const { dosingInstructions: dosing, duration, durationUnits } = order
  const numbers = [duration, dosing?.quantity].map(number => Number(number) || 0)
  return JSON.stringify([doseOf(order), numbers, (duration && durationUnits) || null])
}

/** Compares the drug orders of one encounter, sent or not, by what they mean. */
export class DrugCourses {
  /** The drug orders of the patient's other encounters, each with its start and end said outright. */
  readonly elsewhere: readonly DrugOrderRecord[]
  private readonly encounterDateTime: EncounterTransaction['encounterDateTime']

  constructor(encounter: EncounterTransaction, encounters: readonly EncounterTransaction[] = []) {
    this.encounterDateTime = encounter.encounterDateTime
    this.elsewhere = encounters
      .filter(({ encounterUuid }) => encounterUuid !== encounter.encounterUuid)
      .flatMap(drugOrdersOf)
      .map(order => ({
        ...order,
        scheduledDate: dateOf(order.effectiveStartDate),
        autoExpireDate: dateOf(order.effectiveStopDate),
      }))
  }

  /** What another device, or the online client, has ordered in the same encounter bears no name of this device. */
  readonly isOwn = (order: DrugOrderRecord) =>
    !this.elsewhere.includes(order) && Boolean(!order.uuid || order.localUuid)

  /** The patient's orders with these in the encounter. */
  everywhere(orders: readonly DrugOrderRecord[]): readonly DrugOrderRecord[] {
    return [...this.elsewhere, ...orders]
  }

  /**
   * What is entered now was given now, unless the encounter is one of another day. Even there a revision is given no
   * earlier than it starts: the order before it ends with that moment.
   */
  momentOfEntry(order: DrugOrderRecord): Date {
    const [now, encounter] = [DateUtil.now(), dateOf(this.encounterDateTime)]
    const isOfAnotherDay = encounter && (encounter > now || !DateUtil.isSameDate(encounter, now))
    const start = changedBy(order) ? Math.min(timeOf(order.scheduledDate) ?? 0, Number(now)) : 0
    return new Date(wholeSecond(isOfAnotherDay ? Math.max(Number(encounter), start) : Number(now)))
  }

  /** When the drug ends or has ended by an order or its stop. */
  endOf(order: DrugOrderRecord): number {
    const end =
      timeOf(isStop(order) ? (order.dateActivated ?? order.dateStopped) : order.dateStopped) ??
      // One that is not sent may have been moved since its dates were worked out.
      (order.uuid ? timeOf(order.effectiveStopDate) : undefined) ??
      this.spanOf(order).stop
    // Of this consultation the server takes no moment before it. An unsent order of another one says `isNotSent`.
    const isOfThisOne = !order.uuid && !order.isNotSent
    return wholeSecond(isOfThisOne ? Math.max(end, timeOf(this.encounterDateTime) ?? 0) : end)
  }

  /**
   * An order that another window has moved is no longer the one that was meant. A refill moves by itself, and so does what
   * begins in the moment in which it counts as given: that lies behind the end of the order before it.
   */
  hasName(order: DrugOrderRecord, name: DrugOrderName): boolean {
    if (name.localUuid && name.localUuid !== order.localUuid) return false
    const hasMoved = order.follows || isSameMoment(order.scheduledDate, order.dateActivated)
    return name.localUuid && hasMoved ? isSameDrugAtServer(order, name) : this.startTogether(order, name)
  }

  /** Whether two orders give one drug from the same moment on, as far as the server keeps that. */
  startTogether(order: DrugOrderRecord, other: DrugOrderName, within = order.uuid ? MINUTE : SECOND): boolean {
    const startOf = ({ scheduledDate }: DrugOrderName) => scheduledDate || this.encounterDateTime
    return isSameDrugAtServer(order, other) && isSameMoment(startOf(order), startOf(other), within)
  }

  /**
   * The server works out an end for orders that name none. What it was told it may give back without the seconds, and
   * an end at midnight as the end of that day. An entry that names the order may put it off by less than a minute.
   */
  isRepeatedBy(order: DrugOrderRecord, newer: DrugOrderRecord): boolean {
    const isChange = isNamed(order, changedBy(newer) ?? newer.replaces?.localUuid)
    const [within, end] = [order.uuid && !isChange ? MINUTE : SECOND, dateOf(newer.autoExpireDate)]
    const isMidnight = end && Number(DateUtil.getDate(end)) === Number(end)
    const ends = order.uuid && isMidnight ? [end, DateUtil.addDays(end, 1)] : [end]
    const hasSameEnd = (order.uuid && !end) || ends.some(each => isSameMoment(order.autoExpireDate, each, within))
    return Boolean(hasSameEnd) && this.startTogether(order, newer, within) && dosingOf(order) === dosingOf(newer)
  }

  /** Whether two orders differ at most in how long the drug is taken. */
  isTakenAlike(one: DrugOrderRecord, other: DrugOrderRecord): boolean {
    return doseOf(one) === doseOf(other)
  }

  /** As for the server, also when one ends in the second in which the other starts. */
  overlap(one: DrugOrderRecord, other: DrugOrderRecord): boolean {
    if (!isSameDrugAtServer(one, other)) return false
    const [first, second] = [this.spanOf(one), this.spanOf(other)]
    return first.start <= second.stop && second.start <= first.stop
  }

  /** Two prescriptions of one drug from the same day on: the later can only be meant as a correction of the earlier. */
  areOneCourse(one: DrugOrderRecord, other: DrugOrderRecord): boolean {
    return this.overlap(one, other) && DateUtil.isSameDate(this.spanOf(one).start, this.spanOf(other).start)
  }

  /**
   * The order as it tells of its stop by itself; nothing when it has not begun by then, or was a slip: that is stopped on
   * its first day, and nobody says why.
   */
  cutShort(order: DrugOrderRecord, stop: DrugOrderRecord): DrugOrderRecord | undefined {
    const [end, { start, stop: last }] = [dateOf(stop.dateStopped), this.spanOf(order)]
    if (!end || Number(end) <= start) return undefined
    if (Number(end) >= last) return order
    const isSlip = DateUtil.isSameDate(end, start) && !stop.orderReasonConcept && !stop.orderReasonText
    return isSlip ? undefined : withStop({ ...order, autoExpireDate: lastSecondBefore(end) }, stop)
  }

  /** The order as it gives way to one that begins on its last day, as on a screen that shows both. */
  readonly until = (order: DrugOrderRecord, next: DrugOrderRecord): DrugOrderRecord => {
    if (!isSameDrugAtServer(order, next)) return order
    const [{ start, stop }, { start: over }] = [this.spanOf(order), this.spanOf(next)]
    const touches = start < over && over <= stop && DateUtil.isSameDate(over, stop) && !DateUtil.isSameDate(start, stop)
    return touches ? { ...order, autoExpireDate: lastSecondBefore(new Date(over)) } : order
  }

  /** What is left of an order after the end of the one before it. */
  restAfter(order: DrugOrderRecord, earlier: DrugOrderRecord): DrugOrderRecord | undefined {
    const [{ start, stop }, over] = [this.spanOf(order), Number(overAfter(new Date(this.endOf(earlier))))]
    if (stop <= over) return undefined
    const autoExpireDate = Number.isFinite(stop) ? new Date(stop) : order.autoExpireDate
    return { ...order, scheduledDate: new Date(Math.max(start, over)), autoExpireDate }
  }

  /** The order as it begins when that one is over, for as long as it was to last. */
  behind(order: DrugOrderRecord, earlier: DrugOrderRecord): DrugOrderRecord {
    const [{ start }, end] = [this.spanOf(order), this.endOf(earlier)]
    const begin = Number(overAfter(new Date(end)))
    if (!Number.isFinite(end) || begin === start) return order
    const stop = dateOf(order.autoExpireDate)
    const autoExpireDate = stop && new Date(Number(stop) + begin - start)
    return { ...order, scheduledDate: new Date(begin), autoExpireDate }
  }

  /**
   * Whether another order, given before, was still in the way of this one when that begins, be it a refill by which nobody
   * took the drug yet. `end` is that order, or what has changed it.
   */
  wasInTheWayOf(order: DrugOrderRecord, other: DrugOrderRecord, end: DrugOrderRecord): boolean {
    const [{ start }, { start: begin }] = [this.spanOf(order), this.spanOf(other)]
    const isRevised = end !== other && !isStop(end)
    if (isRevised) return isSameDrugAtServer(order, other) && begin <= start && this.spanOf(end).start > start
    const given = timeOf(other.dateActivated) ?? begin
    return given <= start && this.endOf(end) >= start && this.overlap(order, other)
  }

  readonly byStart = (one: DrugOrderRecord, next: DrugOrderRecord) => this.spanOf(one).start - this.spanOf(next).start

  private spanOf(order: DrugOrderRecord): { readonly start: number; readonly stop: number } {
    const [dated] = drugOrdersOf({ drugOrders: [{ ...order, uuid: null }], encounterDateTime: this.encounterDateTime })
    const stop = timeOf(dated?.effectiveStopDate) ?? Number.POSITIVE_INFINITY
    return { start: wholeSecond(timeOf(dated?.effectiveStartDate) ?? 0), stop: wholeSecond(stop) }
  }
}
