import { expect, it } from 'vitest'
import { AgeUtil } from './ageUtil'

it.each([
  ['2014-01-05', '2015-03-15', 14.333],
  ['2015-03-15', '2015-03-15', 0],
  ['2015-02-14', '2015-03-01', 0.5],
])('is, from %s to %s, %d months', (birthDate, reference, months) => {
  expect(AgeUtil.differenceInMonths(birthDate, reference)).toBe(months)
})

it.each([
  [25.5, '2y 1m 15d'],
  [24, '2y '],
  [13, '1y 1m '],
  [0.5, '15d'],
  [0, ''],
])('writes %d months as "%s"', (months, text) => {
  expect(AgeUtil.monthsToAgeString(months)).toBe(text)
})
