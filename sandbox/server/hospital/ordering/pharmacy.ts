import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { day, momentOf, wholeSecond } from '../dates'
import { conceptUuid, findConcept } from '../dictionary'
import { daysIn, medicines } from '../dictionary/medicines'
import { type Circumstances, conceptInEncounter } from '../records/observationRecord'
import { Dice, uuidOf } from '../seed'

export const drugs = medicines.map(({ name, form, concept }) => ({
  uuid: uuidOf('drug', name),
  name,
  display: name,
  form,
  strength: null,
  dosageForm: { uuid: uuidOf('dosage form', form), display: form },
  concept: { uuid: conceptUuid(concept), name: concept, display: concept },
  retired: false,
}))

/** Orders of it stand in the records, but it is no longer offered. */
export const RETIRED_DRUG = 'Paracetamol 650 mg Tablet'

export const isInSet = (setName: string, uuid: unknown): boolean =>
  findConcept(setName)?.setMembers?.some(member => member.uuid === uuid) ?? false

export const conceptUuidOf = ({ concept }: DrugOrderRecord) => (concept as { uuid?: string } | undefined)?.uuid

interface OrderGroup {
  readonly uuid?: string
  readonly orderSet?: { readonly uuid?: string }
}

/** The orders of one set in one encounter are a group. */
function groupOf(order: DrugOrderRecord, { encounterUuid }: Circumstances): OrderGroup | null {
  const { uuid, orderSet } = (order.orderGroup ?? {}) as OrderGroup
  return orderSet?.uuid ? { uuid: uuid ?? uuidOf('order group', `${encounterUuid}/${orderSet.uuid}`), orderSet } : null
}

/**
 * The last second of an order: on its own date, or of its duration; an order without either goes on. An end without an hour
 * is the end of that day.
 */
function endOf(order: DrugOrderRecord, start: Date): Date | undefined {
  const [duration, unit] = [Number(order.duration), String(order.durationUnits)]
  const end = new Date(start)
  // Its months are those of the calendar.
  if (daysIn[unit] === daysIn['Month(s)']) end.setUTCMonth(end.getUTCMonth() + duration)
  else end.setTime(end.getTime() + duration * (daysIn[unit] ?? 1) * day)
  const last = momentOf(order.autoExpireDate) ?? (end > start ? new Date(Number(end) - 1000) : undefined)
  if (last && !last.getHours() && !last.getMinutes() && !last.getSeconds()) last.setHours(23, 59, 59)
  return last
}

/** A prescription as the server keeps it. Whatever identifier it comes with, it gets one of the server's. */
export function drugRecord(
  uuid: string,
  order: DrugOrderRecord,
  activated: Date,
  about: Circumstances,
): DrugOrderRecord {
  const drug = drugs.find(known => known.uuid === order.drug?.uuid)
  const start = momentOf(order.scheduledDate) ?? activated
  const end = endOf(order, start)
  return {
    careSetting: 'OUTPATIENT',
    orderType: 'Drug Order',
    previousOrderUuid: null,
    ...order,
    uuid,
    action: order.action ?? 'NEW',
    urgency: order.urgency || (order.scheduledDate ? 'ON_SCHEDULED_DATE' : 'ROUTINE'),
    orderNumber: `ORD-${new Dice('order number', uuid).number(1000, 9_999_999)}`,
    drug: drug ? { uuid: drug.uuid, name: drug.name, form: drug.form, strength: null } : (order.drug ?? null),
    drugNonCoded: order.drugNonCoded ?? null,
    concept: conceptInEncounter(drug?.concept.uuid ?? conceptUuidOf(order) ?? conceptUuid('Other Medicine')),
    retired: order.drug?.name === RETIRED_DRUG,
    orderGroup: groupOf(order, about),
    dateActivated: wholeSecond(activated),
    effectiveStartDate: wholeSecond(start),
    effectiveStopDate: end ? wholeSecond(end) : null,
    autoExpireDate: end ? wholeSecond(end) : null,
    scheduledDate: order.scheduledDate ? wholeSecond(start) : null,
    dateStopped: null,
    voided: false,
    encounterUuid: about.encounterUuid,
    provider: about.providers[0],
    creatorName: about.creatorName,
  }
}

const startOf = ({ effectiveStartDate }: DrugOrderRecord) => Number(effectiveStartDate)
const endOfRecord = ({ dateStopped, effectiveStopDate }: DrugOrderRecord) =>
  Number(dateStopped ?? effectiveStopDate ?? Number.POSITIVE_INFINITY)

/** Whether it goes on of itself: nobody has stopped it, and it has not run out. */
export const isRunning = (order: DrugOrderRecord, now: Date): boolean =>
  !order.voided && order.action !== 'DISCONTINUE' && !order.dateStopped && endOfRecord(order) >= Number(now)

/** Whether it was given by then and had not ended yet, whatever has become of it since. */
export const wasActive = (order: DrugOrderRecord, moment: Date): boolean =>
  !order.voided &&
  order.action !== 'DISCONTINUE' &&
  Number(order.dateActivated) <= Number(moment) &&
  endOfRecord(order) >= Number(moment)

/** Whether somebody would take one medicine twice at a time. Where one order ends, the next can't start yet. */
export function overlaps(order: DrugOrderRecord, other: DrugOrderRecord): boolean {
  const nameOf = ({ drugNonCoded }: DrugOrderRecord) => drugNonCoded?.toLowerCase()
  const same = order.drug
    ? order.drug.uuid === other.drug?.uuid
    : !other.drug && nameOf(order) === nameOf(other) && conceptUuidOf(order) === conceptUuidOf(other)
  return same && startOf(order) <= endOfRecord(other) && startOf(other) <= endOfRecord(order)
}
