import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { endsByStop, giveSameDose } from '../../orders/drugs/administration'
import { isStopped } from '../../orders/drugs/savedOrders'
import { DrugCourses, isSameDrugAtServer } from './drugCourses'
import { changedBy, isNamed, isStop } from './drugOrderChanges'
import { latest, standingIn } from './drugOrderMerge'

type Orders = readonly DrugOrderRecord[]

/** A prescription or a revision that the server doesn't know yet. */
const isUnsent = (order: DrugOrderRecord) => !order.uuid && !order.voided && !isStop(order)

/** What has become of the order that this one goes on with, unless somebody has stopped it, be it from a later day on. */
export function presentlyBefore({ follows }: DrugOrderRecord, all: Orders): DrugOrderRecord | undefined {
  const fate = follows
    ? latest(
        all,
        all.find(each => isNamed(each, follows)),
      )
    : undefined
  const isToStop = fate && (fate.dateStopped || endsByStop(fate))
  return fate && !isToStop && standingIn(all).includes(fate) ? fate : undefined
}

/**
 * Other orders that gave the drug when this one begins, or were to give it, and have ended since, each with what has ended
 * it. The server would refuse this one for good, because it compares an order of an earlier day with those of that day.
 */
function endedSince(order: DrugOrderRecord, all: Orders, courses: DrugCourses) {
  // An order and its end may lie in different encounters, and each knows only its half.
  const own = all.filter(other => !other.voided && isSameDrugAtServer(other, order))
  const firstChanges = new Map(own.map(other => [changedBy(other), other] as const).reverse())
  const endOf = (other: DrugOrderRecord) => (isStopped(other) ? other : firstChanges.get(other.uuid ?? undefined))
  return own
    .filter(other => other.uuid && other.uuid !== changedBy(order) && !isStop(other))
    .flatMap(other => {
      const end = endOf(other)
      return end && courses.wasInTheWayOf(order, other, end) ? { other, end } : []
    })
}

/**
 * An order that the server doesn't know yet as it begins by now: a refill when the order before it ends, whoever has moved
 * that since; and any other when others have ended the drug, if they gave it too.
 */
function atPresentTime(order: DrugOrderRecord, all: Orders, courses: DrugCourses): DrugOrderRecord {
  const before = changedBy(order) ? undefined : presentlyBefore(order, all)
  if (before) return giveSameDose(order, before) ? courses.behind(order, before) : order
  const [ended] = endedSince(order, all, courses).filter(({ other, end }) => end === other || isStop(end))
  const rest = ended && courses.restAfter(order, ended.end)
  return rest ? atPresentTime({ ...rest, dateActivated: rest.scheduledDate }, all, courses) : order
}

/** Whether others gave the drug for all the time of an unsent prescription, so that nothing is left of it to send. */
export const isCoveredByOthers = (order: DrugOrderRecord, all: Orders, courses: DrugCourses): boolean =>
  isUnsent(order) && !changedBy(order) && endedSince(atPresentTime(order, all, courses), all, courses).length > 0

/** All orders of a patient, each unsent one at the time that it has by now. One that stays where it was is not copied. */
export function atPresentTimes(orders: Orders, courses: DrugCourses): Orders {
  const unsent = orders.filter(isUnsent).sort(courses.byStart)
  return unsent.reduce((all, order) => {
    const present = atPresentTime(order, all, courses)
    return present === order ? all : all.map(each => (each === order ? present : each))
  }, orders)
}

/**
 * The encounters of a patient, with each unsent drug order at the time that it has by now. It also gives way to one that
 * others have given since from its last day on.
 */
export function withPresentTimes(encounters: readonly EncounterTransaction[]): readonly EncounterTransaction[] {
  const all = encounters.flatMap(({ drugOrders }) => drugOrders ?? [])
  const changed = new Set(all.map(changedBy))
  const ended = all.filter(({ dateStopped, uuid }) => uuid && (dateStopped || changed.has(uuid)))
  const standing = standingIn(all).filter(({ uuid }) => uuid)
  const isAmong = (orders: Orders, order: DrugOrderRecord) =>
    orders.some(other => isSameDrugAtServer(other, order) && other.uuid !== changedBy(order))
  // A device may hold many consultations that are not sent, and each comparison reads the whole history.
  const mayMove = (order: DrugOrderRecord) => isUnsent(order) && (order.follows || isAmong(ended, order))
  const mayGiveWay = (order: DrugOrderRecord) => isUnsent(order) && isAmong(standing, order)
  return encounters.map(encounter => {
    const own = encounter.drugOrders ?? []
    if (!own.some(order => mayMove(order) || mayGiveWay(order))) return encounter
    const courses = new DrugCourses(encounter, encounters)
    const drugOrders = atPresentTimes(courses.everywhere(own), courses)
      .slice(-own.length)
      .map(order => (mayGiveWay(order) ? standing.reduce(courses.until, order) : order))
    return drugOrders.every((order, at) => order === own[at]) ? encounter : { ...encounter, drugOrders }
  })
}

/** The unsent refills of an encounter whose order lies in another one, and has to be sent before them. */
export function behindUnsentOf(encounters: readonly EncounterTransaction[], { drugOrders = [] }: EncounterTransaction) {
  const all = encounters.flatMap(each => each.drugOrders ?? [])
  return drugOrders.filter(order => {
    const before = order.uuid ? undefined : presentlyBefore(order, all)
    return before && !before.uuid && !drugOrders.some(each => isNamed(each, before.localUuid))
  })
}
