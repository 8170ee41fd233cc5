import { randomUUID } from 'node:crypto'
import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal, withinLimit } from '../../http/answers'
import { clock, momentOf, wholeSecond } from '../dates'
import type { Habits } from '../habits'
import type { Circumstances } from '../records/observationRecord'
import { drugRecord, isRunning, overlaps, wasActive } from './pharmacy'
import { refuseUnknownUnits } from './prescribedUnits'

type Orders = readonly DrugOrderRecord[]

const refusals = {
  overlap: '[Order.cannot.have.more.than.one]',
  ended: 'Cannot stop an order that is already stopped, expired or voided',
  future: 'Cannot stop an order in the future',
  quantity: 'A refill needs a quantity',
  beforeEncounter: 'Cannot stop an order before the encounter of its stop',
}
/** Fresh lines come without an action. */
const lacksQuantity = ({ action, dosingInstructions }: DrugOrderRecord) =>
  action === 'NEW' && !Number(dosingInstructions?.quantity)

const refuse = (reason: keyof typeof refusals) => new Refusal(500, refusals[reason])

const SEQUENCE = ['NEW', 'REVISE', 'DISCONTINUE']

/** Order sets come first. Of the others nobody can tell: here whatever depends on another is stored before that. */
function inSequence(sent: Orders, { storesEndsFirst }: Habits): Orders {
  const rankOf = ({ action, orderGroup }: DrugOrderRecord) =>
    (orderGroup as { orderSet?: { uuid?: string } } | null)?.orderSet?.uuid ? -1 : SEQUENCE.indexOf(action ?? 'NEW')
  return storesEndsFirst
    ? sent.toSorted((a, b) => rankOf(b) - rankOf(a))
    : sent.toReversed().toSorted((a, b) => rankOf(a) - rankOf(b))
}

interface Arrival {
  readonly now: Date
  readonly encounterAt: Date
  readonly habits: Habits
}

function activationOf({ action, dateActivated }: DrugOrderRecord, { now, encounterAt, habits }: Arrival): Date {
  const asked = momentOf(dateActivated)
  if (!asked) return habits.startsDrugsWithEncounter ? encounterAt : now
  if (action !== 'DISCONTINUE' || habits.endsDrugsOnDayAskedFor) return asked
  if (asked > now) throw refuse('future')
  if (wholeSecond(asked) < wholeSecond(encounterAt)) throw refuse('beforeEncounter')
  return asked
}

/** The earlier day as of which an order is judged; nothing when that is now. */
function judgedAsOf({ dateActivated }: DrugOrderRecord, { now, habits }: Arrival): Date | undefined {
  const moment = new Date(Number(dateActivated))
  return habits.judgesAsOfDay && Number(moment) < new Date(now).setHours(0, 0, 0, 0) ? moment : undefined
}

/** When `previous` ends, which may not have begun yet. */
function endOf(previous: DrugOrderRecord, next: DrugOrderRecord, sent: DrugOrderRecord, arrival: Arrival): number {
  const goesOn = arrival.habits.endsDrugsOnDayAskedFor && Number(previous.effectiveStartDate) <= Number(arrival.now)
  if (next.action === 'DISCONTINUE')
    return wholeSecond((goesOn && momentOf(sent.dateStopped)) || Number(next.dateActivated))
  return Number(goesOn ? next.effectiveStartDate : next.dateActivated) - 1000
}

/** All orders after the one that `next` revises or stops has ended. */
function withEnd(orders: Orders, next: DrugOrderRecord, sent: DrugOrderRecord, arrival: Arrival): Orders {
  if (next.action === 'NEW') return orders
  const previous = orders.find(({ uuid }) => uuid === next.previousOrderUuid)
  // Of two things that are done now, one is a second later: only a test is faster.
  const isDatedBack = Number(arrival.now) - Number(next.dateActivated) >= 60_000
  const isTooEarly = isDatedBack && Number(next.dateActivated) - Number(previous?.dateActivated) < 1000
  const then = judgedAsOf(next, arrival)
  if (!previous || !(then ? wasActive(previous, then) : isRunning(previous, arrival.now))) throw refuse('ended')
  if (isTooEarly && !arrival.habits.endsDrugsOnDayAskedFor) throw refuse('ended')
  const { orderReasonConcept, orderReasonText } = sent
  const end = endOf(previous, next, sent, arrival)
  const ended = { ...previous, orderReasonConcept, orderReasonText, dateStopped: end, effectiveStopDate: end }
  return orders.map(order => (order === previous ? ended : order))
}

/** Takes the prescriptions of a save into all that the patient was ever prescribed, or refuses them all. */
export function layDrugOrders(stored: Orders, sent: Orders, about: Circumstances, habits: Habits): Orders {
  const now = clock.now()
  const arrival = { now, encounterAt: momentOf(about.encounterDateTime) ?? now, habits }
  const made = new Map<string, DrugOrderRecord>()
  const all = inSequence(sent, habits).reduce<Orders>((orders, order) => {
    if (lacksQuantity(order)) throw refuse('quantity')
    refuseUnknownUnits(order)
    withinLimit(order.drugNonCoded, 'drugNonCoded', 255)
    withinLimit(order.orderReasonText, 'orderReasonNonCoded', 255)
    const uuid = randomUUID()
    const next = drugRecord(uuid, order, activationOf(order, arrival), about)
    made.set(uuid, order)
    const others = withEnd(orders, next, order, arrival)
    const then = judgedAsOf(next, arrival)
    // Of those that have ended, only one of this very second.
    const isActive = (other: DrugOrderRecord) =>
      !other.voided && other.action !== 'DISCONTINUE' && Number(other.effectiveStopDate ?? now) >= wholeSecond(now)
    const isInTheWay = (other: DrugOrderRecord) =>
      (then ? wasActive(other, then) : isActive(other)) && overlaps(next, other)
    if (next.action !== 'DISCONTINUE' && others.some(isInTheWay)) throw refuse('overlap')
    return [...others, next]
  }, stored)
  // They are listed as they came, whatever the sequence.
  const placeOf = ({ uuid }: DrugOrderRecord) => sent.indexOf(made.get(uuid ?? '') ?? {})
  return all.toSorted((one, other) => placeOf(one) - placeOf(other))
}
