import type { DrugOrderRecord, EncounterDraft, EncounterTransaction } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { drugOrdersOf } from '../../orders/drugs/savedOrders'
import { isSameDrugAtServer } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

const timeOf = (value: unknown) => Number(DateUtil.parse(value as DateValue) ?? 0)

/**
 * The server counts months by the calendar, and they would run into a refill. So it is told when the device takes them to
 * end: one second before, as the server ends all orders. One that it is told to end at midnight goes on for that day.
 */
function endOfMonths(order: DrugOrderRecord, encounterDateTime: EncounterTransaction['encounterDateTime']) {
  if (order.durationUnits !== 'Month(s)' || isStop(order)) return undefined
  const [shown] = drugOrdersOf({ drugOrders: [order], encounterDateTime })
  const end = DateUtil.parse(shown?.effectiveStopDate as DateValue)
  return end && DateUtil.subtractSeconds(end, 1)
}

/**
 * An order as the server is told of it. Otherwise it would begin when it arrives, which may be days later, and so would
 * the end of the one that it revises or stops. The server takes no moment before the encounter, and keeps whole seconds.
 */
function told(
  { isCutShort, localUuid, ...order }: DrugOrderRecord,
  { encounterDateTime }: Pick<EncounterTransaction, 'encounterDateTime'>,
): DrugOrderRecord {
  const given = timeOf(order.dateActivated) || timeOf(encounterDateTime)
  const start = isStop(order) ? given : Math.min(given, timeOf(order.scheduledDate) || given)
  const moment = Math.max(start, timeOf(encounterDateTime))
  return {
    ...order,
    autoExpireDate: order.autoExpireDate ?? endOfMonths(order, encounterDateTime),
    dateActivated: moment ? new Date(Math.floor(moment / 1000) * 1000) : undefined,
  }
}

const STOP = 0
const REVISION = 1
const NEW = 2

const turnOf = (order: DrugOrderRecord) => (isStop(order) ? STOP : changedBy(order) ? REVISION : NEW)

/** Of one drug: first all stops, then the revisions, then what is new. */
const hasToWait = (order: DrugOrderRecord, orders: Orders) =>
  orders.some(other => isSameDrugAtServer(order, other) && turnOf(other) < turnOf(order))

/** Revisions of one drug go one after the other. */
function isInTurn(order: DrugOrderRecord, orders: Orders): boolean {
  if (hasToWait(order, orders)) return false
  return (
    turnOf(order) !== REVISION || order === orders.find(other => isSameDrugAtServer(order, other) && changedBy(other))
  )
}

export const unsentDrugs = ({ drugOrders }: Pick<EncounterTransaction, 'drugOrders'>): Orders =>
  drugOrders?.filter(({ uuid }) => !uuid) ?? []

/** A stored encounter with `chosen` alone of its unsent drug orders. */
export const withUnsentOrders = (stored: EncounterTransaction, ...chosen: Orders): EncounterTransaction => ({
  ...stored,
  drugOrders: stored.drugOrders?.filter(order => order.uuid || chosen.includes(order)),
})

export const hasMoreThanDrugs = ({
  disposition,
  extensions,
  observations,
  orders,
  zanvikDiagnoses,
}: EncounterTransaction) =>
  Boolean(disposition) || [observations, orders, zanvikDiagnoses, extensions?.mdrtbSpecimen].some(list => list?.length)

export const withDrugsAlone = (stored: EncounterTransaction): EncounterTransaction => ({
  ...stored,
  observations: [],
  newObservations: [],
  orders: [],
  zanvikDiagnoses: [],
  disposition: null,
})

/**
 * What can be posted now of a stored encounter; the same record when that is all. The server stores the orders of one
 * post in no fixed sequence, and refuses them all when one finds another of its drug that is still to end.
 */
export function nextPost(stored: EncounterTransaction): EncounterTransaction {
  const unsent = unsentDrugs(stored)
  const next = unsent.filter(order => isInTurn(order, unsent))
  return next.length < unsent.length ? withUnsentOrders(stored, ...next) : stored
}

/**
 * The unsent order that can be posted by itself now, of those that were not `tried` before. A revision may have been
 * refused because the next is still in its way, as when all steps of a tapering dose are put off. What is new waits for
 * every stop and revision: a colleague may have stopped the drug.
 */
export function nextOrder(stored: EncounterTransaction, tried: readonly unknown[]) {
  const unsent = unsentDrugs(stored)
  return unsent.find(order => !tried.includes(order.localUuid) && !hasToWait(order, unsent))
}

/**
 * When a drug ends by a stop or revision that is posted at once: now, unless that is dated back. The server takes no moment
 * before the encounter, so this must lie on an earlier day, too.
 */
function endAtOnce(order: DrugOrderRecord, { encounterDateTime }: Pick<EncounterDraft, 'encounterDateTime'>) {
  const end = isStop(order) ? order.dateStopped : order.scheduledDate
  if (!end || !encounterDateTime) return null
  const moment = new Date(Math.max(timeOf(end), timeOf(encounterDateTime)))
  return moment < DateUtil.today() ? moment : null
}

/**
 * The same for a post that is made as soon as the person has saved: what it says holds from its arrival on. `rest` are the
 * orders that have to wait for its answer.
 */
export function postedAtOnce<T extends Pick<EncounterDraft, 'drugOrders' | 'encounterDateTime'>>(
  draft: T,
): { post: T; rest: Orders } {
  const all = draft.drugOrders ?? []
  const drugOrders = all.filter(order => isInTurn(order, all))
  const now = (order: DrugOrderRecord) =>
    changedBy(order) ? { ...order, dateActivated: endAtOnce(order, draft) } : order
  return {
    post: { ...draft, drugOrders: drugOrders.map(now) },
    rest: all.filter(order => !drugOrders.includes(order)),
  }
}

export const asPosted = (unsent: EncounterTransaction): EncounterTransaction => ({
  ...unsent,
  drugOrders: unsent.drugOrders?.map(order => told(order, unsent)),
})
