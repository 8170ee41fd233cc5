import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { dateOf } from '../../orders/drugs/drugTimes'
import { hasStopped, refusedDrugOrders, withoutIdleDrugEnds } from './drugEnds'
import { changedBy, isStop } from './drugOrderChanges'
import { presentlyBefore, withPresentTimes } from './presentTimes'

type Orders = readonly DrugOrderRecord[]

const isBefore = (date: unknown, moment: Date) => {
  const parsed = dateOf(date)
  return parsed !== undefined && parsed !== null && parsed < moment
}

/**
 * The unsent orders of which the device has to find out what others have given or ended since. The server, for which it is
 * `today`, compares one that is dated to an earlier day only with what the patient took then, and takes a refill also when its
 * drug has been stopped.
 */
export const leftToDevice = ({ drugOrders, encounterDateTime }: EncounterTransaction, today: Date): Orders =>
  drugOrders?.filter(
    ({ uuid, dateActivated, follows }) => !uuid && (follows || isBefore(dateActivated ?? encounterDateTime, today)),
  ) ?? []

/**
 * Whether somebody else has given or changed meanwhile what these orders are about, so that they wait or begin on another
 * day. `active` are the orders of the patient at the server, those that are still to begin included: what the device takes for
 * one of them and is missing there has been ended.
 */
export function isGivenMeanwhile(
  stored: EncounterTransaction,
  encounters: readonly EncounterTransaction[],
  active: Orders,
  today: Date,
): boolean {
  const now = DateUtil.now()
  const isActive = (order: DrugOrderRecord) => active.some(({ uuid }) => uuid === order.uuid)
  const allKnown = encounters.flatMap(({ drugOrders = [] }) => drugOrders)
  const followed = stored.drugOrders?.map(order => presentlyBefore(order, allKnown)?.uuid)
  const presentOf = (order: DrugOrderRecord) => {
    const isKnown = !order.uuid || hasStopped(order) || order.dateStopped || isActive(order)
    if (isKnown) return [order]
    if (!isBefore(order.effectiveStopDate, now)) return [{ ...order, voided: true }]
    // What has run out is in nobody's way, but a refill begins with its end.
    return followed?.includes(order.uuid) ? [order] : []
  }
  const asAtServer = (encounter: EncounterTransaction) => ({
    ...encounter,
    drugOrders: encounter.drugOrders?.flatMap(presentOf),
  })
  const known = allKnown.map(({ uuid }) => uuid)
  const others = { ...stored, encounterUuid: '', drugOrders: active.filter(({ uuid }) => !known.includes(uuid)) }
  const [present, all] = [asAtServer(stored), [...encounters.map(asAtServer), others]]
  if (withPresentTimes([present, ...all])[0] !== present) return true
  const namesIn = (orders: Orders = []) => orders.map(({ localUuid }) => localUuid)
  const refused = namesIn(refusedDrugOrders(present, all))
  // An end that others have forestalled is left out once the device has heard of it.
  const kept = namesIn(withoutIdleDrugEnds(present, all).drugOrders)
  // Of how others have stopped a drug the device may know no more than the day.
  const stopped = [...(stored.drugOrders ?? []), ...allKnown].filter(each => each.dateStopped && !isActive(each))
  const isTooLate = (order: DrugOrderRecord) =>
    !isStop(order) && stopped.some(({ uuid }) => uuid && uuid === changedBy(order))
  const waits = (order: DrugOrderRecord) =>
    refused.includes(order.localUuid) || !kept.includes(order.localUuid) || isTooLate(order)
  return leftToDevice(stored, today).some(waits)
}
