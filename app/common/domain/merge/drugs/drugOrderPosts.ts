import type { DrugOrderRecord, EncounterDraft, EncounterTransaction } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { dateOf, overAfter, wholeSecond } from '../../orders/drugs/drugTimes'
import { drugOrdersOf } from '../../orders/drugs/savedOrders'
import { dayIn } from '../../orders/drugs/treatmentConfig'
import { isSameDrugAtServer } from './drugCourses'
import { changedBy, isNamed, isStop } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

const timeOf = (value: unknown) => Number(dateOf(value) ?? 0)

/**
 * An order as the server is told of it: outright until when the drug is taken, because it counts months by the calendar.
 * It would also begin when it arrives, which may be days later, and so would the end of the one that it revises or stops,
 * unless it was `activated` before.
 */
function told({ follows, localUuid, shown, ...said }: DrugOrderRecord, activated: number | null): DrugOrderRecord {
  // Newer servers take any concept for a unit that is missing, and refuse the order.
  const order = said.durationUnits ? said : { ...said, durationUnits: dayIn() }
  const dateActivated = activated ? new Date(wholeSecond(activated)) : null
  if (isStop(order)) return { ...order, dateActivated }
  const [taken] = drugOrdersOf({ drugOrders: [{ ...order, dateActivated: dateActivated ?? DateUtil.now() }] })
  return { ...order, dateActivated, autoExpireDate: taken?.effectiveStopDate }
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
 * every stop and revision, because a colleague may have stopped the drug, and a new refill for the order before it. A
 * refill that the server has makes room for that order first.
 */
export function nextOrder(stored: EncounterTransaction, tried: Orders) {
  const unsent = unsentDrugs(stored)
  // A refused change may stand as a new order since.
  const wasTried = (order: DrugOrderRecord) =>
    tried.some(each => each.localUuid === order.localUuid && changedBy(each) === changedBy(order))
  const hasOrderBefore = (refill: DrugOrderRecord) =>
    !changedBy(refill) && unsent.some(order => isNamed(order, refill.follows))
  return unsent.find(order => !wasTried(order) && !hasToWait(order, unsent) && !hasOrderBefore(order))
}

/**
 * When an order that is posted at once takes effect: now, unless that is dated back. The server takes no moment before the
 * encounter, so this must lie on an earlier day, too.
 */
function momentDatedBack(order: DrugOrderRecord, { encounterDateTime }: Pick<EncounterDraft, 'encounterDateTime'>) {
  const begin = isStop(order) ? (order.dateActivated ?? order.dateStopped) : order.scheduledDate
  if (!begin || !encounterDateTime) return null
  const moment = Math.max(timeOf(begin), timeOf(encounterDateTime))
  return moment < Number(DateUtil.today()) ? moment : null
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
  const toldNow = (order: DrugOrderRecord) => told(order, momentDatedBack(order, draft))
  return {
    post: { ...draft, drugOrders: drugOrders.map(toldNow) },
    rest: all.filter(order => !drugOrders.includes(order)),
  }
}

/**
 * What waited for the answer to a post. A drug that this has stopped can't go on in the second of its stop, as when a new
 * dose takes the place of a refill. What begins on an earlier day keeps that.
 */
export function afterStops(rest: Orders, posted: Orders = [], answered: Orders = []): Orders {
  const stops = posted.filter(isStop).map(changedBy)
  const made = answered.filter(order => isStop(order) && stops.includes(changedBy(order)))
  return rest.map(order => {
    const ends = made.filter(stop => isSameDrugAtServer(stop, order)).map(({ dateActivated }) => timeOf(dateActivated))
    const [begin, over] = [timeOf(order.scheduledDate), overAfter(new Date(Math.max(...ends)))]
    const isDatedBack = begin > 0 && begin < Number(DateUtil.today())
    return ends.length > 0 && !isDatedBack && begin < Number(over) ? { ...order, scheduledDate: over } : order
  })
}

/** The same for what was saved earlier. The server takes no moment before the encounter. */
export function asPosted(unsent: EncounterTransaction): EncounterTransaction {
  const encounter = timeOf(unsent.encounterDateTime)
  const momentOf = (order: DrugOrderRecord) => {
    const given = timeOf(order.dateActivated) || encounter
    return Math.max(isStop(order) ? given : Math.min(given, timeOf(order.scheduledDate) || given), encounter)
  }
  const toldThen = (order: DrugOrderRecord) => told(order, momentOf(order))
  return { ...unsent, drugOrders: unsent.drugOrders?.map(toldThen) }
}
