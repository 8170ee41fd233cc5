import { expect, it } from 'vitest'
import { aSavedLine, march, TWICE_A_DAY } from '../../domain/orders/drugs/testLines'
import { mergeContinuousTreatments } from './mergeContinuousTreatments'

const from = (day: number, days: number, more = {}) => ({
  effectiveStartDate: march(day, '23:00:00'),
  effectiveStopDate: march(day + days, '01:00:00'),
  duration: days,
  ...more,
})
const noted = (additionalInstructions: string) => ({
  dosingInstructions: { ...TWICE_A_DAY, administrationInstructions: JSON.stringify({ additionalInstructions }) },
})

const spans = (...orders: object[]) =>
  mergeContinuousTreatments(orders.map(order => aSavedLine(order))).map(({ first }) => first.getSpanDetails())

it.each<[string, object, string[]]>([
  ['on the next day, however late', from(11, 2, { durationUnits: 'Week(s)' }), ['- 5 Day(s) + 2 Week(s)']],
  ['before the first ends', from(8, 3), ['- 8 Day(s)']],
  ['with an empty note', from(11, 3, noted('')), ['- 8 Day(s)']],
  ['a day later', from(12, 3), ['- 5 Day(s)', '- 3 Day(s)']],
  ['with a note', from(11, 3, noted('At night')), ['- 5 Day(s)', '- 3 Day(s)']],
  ['with another dose', from(11, 3, { dosingInstructions: { ...TWICE_A_DAY, dose: 2 } }), ['- 5 Day(s)', '- 3 Day(s)']],
  ['and is stopped', from(11, 3, { dateStopped: march(12) }), ['- 5 Day(s)', '- 3 Day(s)']],
  [
    'and is dispensed',
    from(11, 3, { orderAttributes: [{ name: 'Dispensed', value: 'true' }] }),
    ['- 5 Day(s)', '- 3 Day(s)'],
  ],
  ['and has no end', from(11, 0, { duration: null, effectiveStopDate: null }), ['- 5 Day(s)', '']],
  ['of another drug', from(11, 3, { drug: { uuid: 'other' } }), ['- 5 Day(s)', '- 3 Day(s)']],
])('an order that starts %s', (_, second, expected) => {
  expect(spans(second, from(5, 5))).toEqual(expected)
})

it('goes on from the end of the last order, and joins nothing to an order without an end or a drug', () => {
  expect(spans(from(1, 2), from(4, 3), from(8, 4))).toEqual(['- 9 Day(s)'])
  expect(spans(from(1, 2, { effectiveStopDate: null }), from(2, 3))).toHaveLength(2)
  const tea = { drug: null, drugNonCoded: 'Tea' }
  expect(spans(from(1, 2, tea), from(3, 3, tea))).toHaveLength(2)
})
