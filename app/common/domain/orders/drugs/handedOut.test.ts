import { expect, it } from 'vitest'
import type { DrugOrderRecord } from '../../../records/encounter'
import { toHandOut } from './handedOut'
import { aSavedLine, march, TWICE_A_DAY } from './testLines'

/** Given on the first for ten days. The visit is that of the fifth. */
const earlier = {
  uuid: 'earlier',
  dateActivated: march(1, '10:00:00'),
  duration: 10,
  effectiveStopDate: march(5, '10:59:59'),
  autoExpireDate: march(11, '09:59:59'),
}
const change = (more: object): DrugOrderRecord => ({
  uuid: 'change',
  action: 'REVISE',
  previousOrderUuid: 'earlier',
  visit: { startDateTime: march(5, '09:00:00') },
  dateActivated: march(5, '11:00:00'),
  effectiveStartDate: march(5, '11:00:00'),
  effectiveStopDate: march(7, '23:59:58'),
  duration: 3,
  ...more,
})
const double = { dosingInstructions: { ...TWICE_A_DAY, dose: 2 } }
const noted = {
  dosingInstructions: { ...TWICE_A_DAY, administrationInstructions: '{"additionalInstructions":"Rest"}' },
}
const ofThisVisit = { dateActivated: march(5, '10:00:00'), effectiveStartDate: march(5, '10:00:00') }
const ahead = { effectiveStartDate: march(12), effectiveStopDate: march(22), autoExpireDate: march(22) }
const putOff = { effectiveStartDate: march(15), effectiveStopDate: march(25), duration: 10 }

it.each<[string, boolean, object, object?]>([
  ['what a drug goes on with until a later day', false, {}],
  ['a higher dose', true, double],
  ['a new note', true, noted],
  ['more days than there are tablets for', true, { effectiveStopDate: march(15) }],
  ['what is left of a prescription of the same visit', true, {}, ofThisVisit],
  ['a refill of an earlier visit that is put off', false, putOff, ahead],
  ['the same for longer', true, { ...putOff, duration: 20 }, ahead],
  ['a stop', false, { action: 'DISCONTINUE' }],
  ['a stop of an order that nobody knows', false, { action: 'DISCONTINUE', previousOrderUuid: 'unknown' }],
  ['a change of an order that nobody knows', true, { previousOrderUuid: 'unknown' }],
  ['a new order', true, { action: 'NEW', previousOrderUuid: null }],
])('%s has to be handed out: %s', (_, expected, changed, before) => {
  const all = [aSavedLine({ ...earlier, ...before }), aSavedLine(change(changed))]
  expect(toHandOut(all.slice(1), all)).toHaveLength(expected ? 1 : 0)
})

it('looks past what a visit has changed twice', () => {
  const again = change({ uuid: 'again', previousOrderUuid: 'change', effectiveStopDate: march(6, '23:59:58') })
  const all = [earlier, change({}), again].map(order => aSavedLine(order))
  expect(toHandOut(all.slice(1), all)).toEqual([])
})
