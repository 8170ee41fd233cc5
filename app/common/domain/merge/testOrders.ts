import type { TestOrderRecord } from '../../records/encounter'
import { sameRecord, without } from '../../util/sameRecord'
import { type Lay, replaced } from './lay'

/*
 * What becomes of an ordered test, from the save to the server's answer. A test stands once in an encounter, as a screen shows
 * it. Orders are matched by their test, because a screen that was opened before the server answered still names them as new
 * ones.
 */

type Tests = readonly TestOrderRecord[]

export const isStanding = (order: TestOrderRecord) =>
  !order.voided && !order.dateStopped && order.action !== 'DISCONTINUE'

export const isStandingOrderOf =
  ({ concept }: TestOrderRecord) =>
  (order: TestOrderRecord) =>
    isStanding(order) && order.concept.uuid === concept.uuid

export const standingOrderOf = (orders: Tests, test: TestOrderRecord) => orders.find(isStandingOrderOf(test))

/** The order that withdraws a test, whether or not the server has it. */
export const withdrawalOf = ({ concept, commentToFulfiller, urgency }: TestOrderRecord): TestOrderRecord => ({
  concept,
  action: 'DISCONTINUE',
  commentToFulfiller,
  urgency,
})

/**
 * A consultation tells the urgency only of tests that its orders tab has shown: one that it doesn't tell stays. The
 * server answers "ROUTINE" for none.
 */
function instructionsOf({ commentToFulfiller, urgency }: TestOrderRecord, earlier?: TestOrderRecord) {
  const known = urgency === undefined ? earlier?.urgency : urgency
  return { commentToFulfiller: commentToFulfiller || null, urgency: (known !== 'ROUTINE' && known) || null }
}

/** Whether two orders ask for one test in the same way, however the server writes that. */
export const isSameTestOrder = (one: TestOrderRecord, other: TestOrderRecord) =>
  one.concept.uuid === other.concept.uuid && sameRecord(instructionsOf(one), instructionsOf(other))

/** Whether an entry of a save says of its test only what these orders say already. */
export function repeatsStandingTest(orders: Tests, newer: TestOrderRecord): boolean {
  const old = standingOrderOf(orders, newer)
  return old !== undefined && isStanding(newer) && sameRecord(instructionsOf(newer, old), instructionsOf(old))
}

/**
 * What a save adds for a test that doesn't stand, as when a colleague has withdrawn it: a new order, but no change of the one
 * that has ended. The server would refuse that, and the whole encounter with it.
 */
function besideWithdrawn(entries: Tests, newer: TestOrderRecord): Tests {
  const { action, previousOrderUuid: changed } = newer
  if (action !== 'REVISE' && action !== 'DISCONTINUE') return [newer]
  const hasEnded = entries.some(({ uuid, previousOrderUuid }) => uuid === changed || previousOrderUuid === changed)
  return changed && !hasEnded ? [newer] : []
}

/** What takes the place of a standing order when a save names its test again. */
function inPlaceOf(old: TestOrderRecord, newer: TestOrderRecord): Tests {
  const atServer = old.uuid || old.previousOrderUuid
  if (newer.action === 'DISCONTINUE') return atServer ? [{ ...withdrawalOf(newer), previousOrderUuid: atServer }] : []
  const instructions = instructionsOf(newer, old)
  if (!isStanding(newer) || sameRecord(instructions, instructionsOf(old))) return [old]
  return [
    old.uuid
      ? { concept: old.concept, action: 'REVISE', previousOrderUuid: old.uuid, ...instructions }
      : { ...old, ...instructions },
  ]
}

/** A revision or withdrawal takes the place of the order that it changes. */
export const layTestOrder: Lay<TestOrderRecord> = (entries, newer) => {
  const withdrawn = newer.action === 'DISCONTINUE' ? newer.previousOrderUuid : undefined
  const named = withdrawn && entries.find(order => isStanding(order) && order.uuid === withdrawn)
  const old = named || standingOrderOf(entries, newer)
  if (old) return replaced(entries, old, ...inPlaceOf(old, newer))
  return [...entries, ...besideWithdrawn(entries, newer)]
}

/**
 * Two people may have ordered a test that a screen shows once. Who withdraws it there wants it not done at all. Each order is
 * named, so that one which has ended since is left alone.
 */
export const withdrawingEach = (stored: Tests, saved: Tests) =>
  saved.flatMap(newer => {
    const standing = newer.action === 'DISCONTINUE' ? stored.filter(isStandingOrderOf(newer)) : []
    return standing.length ? standing.map(({ uuid }) => ({ ...newer, previousOrderUuid: uuid })) : [newer]
  })

/**
 * The tests as the server has them, with what was saved since they were `posted`. One that is withdrawn already may stand
 * for another person, or since a repeated post.
 */
export function testOrdersSince(posted: Tests, current: Tests, atServer: Tests) {
  const withdrawn = posted.filter(order => isStanding(order) && !standingOrderOf(current, order))
  const isDone = ({ action, previousOrderUuid: uuid }: TestOrderRecord) =>
    action === 'DISCONTINUE' && atServer.some(order => order.action === action && order.previousOrderUuid === uuid)
  return [...withdrawn.map(withdrawalOf), ...without(current, posted)]
    .filter(order => !isDone(order))
    .reduce(layTestOrder, atServer)
}

/**
 * What another try has to say of the tests, when an earlier one has `arrived`: a test that the screen no longer names stands
 * as it was `loaded`, and one that the earlier try has withdrawn can only be ordered again.
 */
export function testsOfNextTry(chosen: Tests, arrived: Tests, loaded: Tests): Tests {
  const isOf = (order: TestOrderRecord) => (other: TestOrderRecord) => other.concept.uuid === order.concept.uuid
  const again = ({ concept, commentToFulfiller, urgency }: TestOrderRecord) => ({
    concept,
    commentToFulfiller,
    urgency,
  })
  const undone = arrived.filter(old => !chosen.some(isOf(old)))
  const withdrawn = arrived.filter(old => !isStanding(old))
  const isAgain = (order: TestOrderRecord) => isStanding(order) && withdrawn.some(isOf(order))
  return [
    ...undone.flatMap(old => standingOrderOf(loaded, old) ?? []).map(again),
    ...chosen.map(order => (isAgain(order) ? again(order) : order)),
  ]
}

/**
 * Those that stand beside the one that was `posted`, after a post which the browser has sent twice. The test stands as the
 * post has asked for it, whoever else has ordered it too.
 */
export const repeatedTests = (posted: Tests = [], atServer: Tests = []) =>
  posted.filter(isStanding).flatMap(asked => {
    const standing = atServer.filter(isStandingOrderOf(asked))
    const own = standing.findLast(each => isSameTestOrder(each, asked)) ?? standing.at(-1)
    return standing.filter(each => each !== own)
  })
