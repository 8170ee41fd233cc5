import { randomUUID } from 'node:crypto'
import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { clock, momentOf, wholeSecond } from '../dates'
import type { Habits } from '../habits'
import type { Circumstances } from '../records/observationRecord'
import { drugRecord, isRunning, overlaps } from './pharmacy'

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

/** Takes the prescriptions of a save into all that the patient was ever prescribed, or refuses them all. */
export function layDrugOrders(stored: Orders, sent: Orders, about: Circumstances, habits: Habits): Orders {
  const [now, encounterAt] = [clock.now(), momentOf(about.encounterDateTime) ?? clock.now()]

  function activationOf({ action, dateActivated }: DrugOrderRecord): Date {
    const asked = momentOf(dateActivated)
    if (!asked) return habits.startsDrugsWithEncounter ? encounterAt : now
    if (action !== 'DISCONTINUE' || habits.endsDrugsOnDayAskedFor) return asked
    if (asked > now) throw refuse('future')
    if (wholeSecond(asked) < wholeSecond(encounterAt)) throw refuse('beforeEncounter')
    return asked
  }

  function endOfPrevious(order: DrugOrderRecord, next: DrugOrderRecord): number {
    if (order.action === 'DISCONTINUE')
      return wholeSecond((habits.endsDrugsOnDayAskedFor && momentOf(order.dateStopped)) || Number(next.dateActivated))
    return Number(habits.endsDrugsOnDayAskedFor ? next.effectiveStartDate : next.dateActivated) - 1000
  }

  const made = new Map<DrugOrderRecord, string>()
  const all = inSequence(sent, habits).reduce<Orders>((orders, order) => {
    if (lacksQuantity(order)) throw refuse('quantity')
    const next = drugRecord(randomUUID(), order, activationOf(order), about)
    made.set(order, String(next.uuid))
    const isChange = order.action === 'REVISE' || order.action === 'DISCONTINUE'
    const previous = orders.find(({ uuid }) => isChange && uuid === order.previousOrderUuid)
    if (isChange && !(previous && isRunning(previous, now))) throw refuse('ended')
    const { orderReasonConcept, orderReasonText } = order
    const others = orders.map(other =>
      other === previous
        ? { ...other, orderReasonConcept, orderReasonText, ...ended(endOfPrevious(order, next)) }
        : other,
    )
    const isInTheWay = (other: DrugOrderRecord) =>
      !other.voided && other.action !== 'DISCONTINUE' && overlaps(next, other)
    if (order.action !== 'DISCONTINUE' && others.some(isInTheWay)) throw refuse('overlap')
    return [...others, next]
  }, stored)
  const placeOf = ({ uuid }: DrugOrderRecord) => sent.findIndex(order => made.get(order) === uuid)
  return all.toSorted((one, other) => placeOf(one) - placeOf(other))
}

const ended = (at: number) => ({ dateStopped: at, effectiveStopDate: at })
