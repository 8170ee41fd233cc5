import type { DrugOrderRecord } from '../../../records/encounter'
import { sameRecord } from '../../../util/sameRecord'
import { generateUuid } from '../../../util/uuid'
import type { DrugCourses } from './drugCourses'
import { changedBy, isStop, stopOf } from './drugOrderChanges'

type Orders = readonly DrugOrderRecord[]

/**
 * The orders that were posted, with the names of those that stand for them now. What an earlier version of the app has
 * stored bears none until it is changed.
 */
export const withPresentNames = (posted: Orders, current: Orders, courses: DrugCourses): Orders =>
  posted.map(order => {
    if (order.localUuid || changedBy(order)) return order
    const present = current.find(each => !changedBy(each) && courses.startTogether(each, order))
    const localUuid = present ? present.localUuid : generateUuid()
    return localUuid ? { ...order, localUuid } : order
  })

/** What stands for an order among these: a change of the same order, or the prescription of the same name. */
const standingFor = (orders: Orders, order: DrugOrderRecord) =>
  orders.findLast(each =>
    changedBy(order) ? changedBy(each) === changedBy(order) : order.localUuid && each.localUuid === order.localUuid,
  )

/** Gives the orders as the server has them the names by which the device knows them, or `posted` them. */
export function withKnownNames(orders: Orders, known: Orders, courses: DrugCourses, posted: Orders = []): Orders {
  const names = new Map(known.map(({ uuid, localUuid }) => [uuid, localUuid]))
  for (const sent of posted) {
    const isAnswer = (order: DrugOrderRecord) =>
      !names.has(order.uuid) &&
      changedBy(order) === changedBy(sent) &&
      (changedBy(sent) || courses.startTogether(order, sent))
    const answer = isStop(sent) ? undefined : orders.findLast(isAnswer)
    if (answer) names.set(answer.uuid, sent.localUuid)
  }
  return orders.map(order => {
    const localUuid = names.get(order.uuid)
    return localUuid ? { ...order, localUuid } : order
  })
}

/**
 * The orders that the server has `answered` to those that were `posted`, and what was saved since: as a change of the
 * order that the server has made of the posted one. Whatever others have done meanwhile is left to the person.
 */
export function withSavedSince(answered: Orders, posted: Orders, current: Orders): Orders {
  // A save may have moved the moment from which an order counts, so that it lies after the one that it changes. A stop says
  // the same at any moment, and can't be changed.
  const asSaved = (order: DrugOrderRecord) => (isStop(order) ? [changedBy(order)] : { ...order, dateActivated: null })
  const isPosted = (order: DrugOrderRecord) => posted.some(each => sameRecord(asSaved(each), asSaved(order)))
  const changes = current
    .filter(order => !isPosted(order))
    .map((order): DrugOrderRecord => {
      const made = standingFor(posted, order) && standingFor(answered, order)
      return made ? { ...order, action: isStop(order) ? 'DISCONTINUE' : 'REVISE', previousOrderUuid: made.uuid } : order
    })
  const withdrawn = posted.filter(order => !changedBy(order) && !standingFor(current, order))
  const stops = withdrawn.flatMap((order): DrugOrderRecord[] => {
    const made = standingFor(answered, order)
    return made ? [stopOf({ ...order, uuid: made.uuid }, { scheduledDate: null, autoExpireDate: null })] : []
  })
  return [...answered, ...stops, ...changes]
}
