// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { getValidations, Validator } from './Validator'

/**
 * Runs a single check, so there is at most one finding; undefined means that the value passed.
 */
const check = (name: string, value: unknown, params = {}) =>
  Validator.getErrors({ validations: [name], value, params }).map(({ type }) => type)[0]

describe('checks of a value', () => {
  // Half an hour before midnight, local time: 23:59 is later but still today and passes, while
  // 00:10 is already tomorrow and fails. This pins the comparison to days, not moments.
  beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-12-26T23:30:00') }))
  afterEach(() => void vi.useRealTimers())

  // For allowDecimal, "abc" becomes NaN, whose remainder is not 0, so it fails; "5.0" becomes 5
  // and passes. "soon" does not look like a day and is therefore never a future one.
  it.each([
    ['mandatory', [0, false, { uuid: 'a' }, ['a']], [undefined, null, '', '   ', []]],
    ['allowDecimal', [4, '4', '5.0', '', undefined], [4.5, '5.5', 'abc']],
    [
      'allowFutureDates',
      ['2026-12-26', '2026-12-25', 'soon', undefined, '2026-12-26T23:59:00'],
      ['2026-12-27', '2026-12-27T00:10:00'],
    ],
  ])('%s', (name, sound, wrong) => {
    expect(sound.map(value => check(name, value))).toEqual(sound.map(() => undefined))
    expect(wrong.map(value => check(name, value))).toEqual(wrong.map(() => 'error'))
  })

  // Missing bounds parse to NaN, and no comparison with NaN holds, so that side is open. With 10
  // and 0, 300 passes because an upper 0 sets no limit, yet 9 is still too low.
  it.each([
    [10, 20, [10, 20, '15', '', undefined, 'abc'], [9.9, '20.1', 0]],
    [0, 20, [0, 5], [-5]],
    [undefined, 20, [-5], [21]],
    [10, 0, [300], [9]],
    [null, null, [-1, 1e9], []],
  ])('a range from %s to %s', (low, high, inside, outside) => {
    const of = (value: unknown) => [
      check('allowRange', value, { minNormal: low, maxNormal: high }),
      check('minMaxRange', value, { minAbsolute: low, maxAbsolute: high }),
    ]
    expect(inside.map(of)).toEqual(inside.map(() => [undefined, undefined]))
    expect(outside.map(of)).toEqual(outside.map(() => ['warning', 'error']))
  })

  it('are those that the definition switches on', () => {
    expect(getValidations({ mandatory: true, allowFutureDates: false }, { allowDecimal: false })).toEqual([
      'mandatory',
      'allowDecimal',
      'allowFutureDates',
    ])
    // Only an explicit false switches these checks on; null does not.
    expect(getValidations({ allowFutureDates: true }, { allowDecimal: null })).toEqual([])
  })
})
