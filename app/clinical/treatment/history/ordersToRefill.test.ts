import { expect, it } from 'vitest'
import { aSavedLine, march } from '../../../common/domain/orders/drugs/testLines'
import type { DrugOrderRecord } from '../../../common/records/encounter'
import { ordersToRefill } from './ordersToRefill'

/** An order of March, from one day until another. */
const given = (uuid: string, from: number, until: number, more: DrugOrderRecord = {}): DrugOrderRecord => ({
  uuid,
  effectiveStartDate: march(from),
  effectiveStopDate: march(until),
  ...more,
})
const ended = (uuid: string, from: number, on: number, more?: DrugOrderRecord) =>
  given(uuid, from, on, { dateStopped: march(on), ...more })
const revised = { action: 'REVISE', previousOrderUuid: 'old' } as const
const other = { drug: null, drugNonCoded: 'Tea' }

it.each<[string, DrugOrderRecord[], DrugOrderRecord[], string[]]>([
  ['each drug once, as it was given last', [given('new', 6, 9), given('old', 1, 5)], [], ['new']],
  [
    'the drugs in the sequence of the list',
    [given('tea', 1, 5, other), given('tablet', 1, 5), given('again', 6, 9, { ...other, drugNonCoded: 'TEA' })],
    [],
    ['again', 'tablet'],
  ],
  [
    'what has run out as the list has it, though another visit gave it otherwise',
    [given('old', 1, 5)],
    [given('new', 6, 9)],
    ['old'],
  ],
  ['what a later visit revised as it was taken since', [ended('old', 1, 5)], [given('new', 5, 9, revised)], ['new']],
  ['what was stopped and given again as it was taken since', [ended('old', 1, 5)], [given('new', 6, 9)], ['new']],
  ['nothing that was stopped in a later visit', [given('old', 1, 5)], [ended('new', 6, 9)], []],
  ['nothing of which the revision was stopped', [ended('old', 1, 5)], [ended('new', 5, 7, revised)], []],
  [
    'nothing of which the revision was stopped before it began',
    [ended('old', 1, 5)],
    [ended('new', 9, 7, revised)],
    [],
  ],
  ['what goes on when its refill was stopped before it began', [given('old', 1, 5), ended('new', 6, 4)], [], ['old']],
  [
    'nothing by an order that the server refuses',
    [given('old', 1, 5), given('new', 6, 9, { isRefused: true })],
    [],
    ['old'],
  ],
])('refills %s', (_, listed, elsewhere, expected) => {
  const [own, others] = [listed, elsewhere].map(orders => orders.map(order => aSavedLine(order)))
  expect(ordersToRefill(own ?? [], [...(others ?? []), ...(own ?? [])]).map(({ uuid }) => uuid)).toEqual(expected)
})
