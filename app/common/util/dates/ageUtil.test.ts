import { expect, it } from 'vitest'
import { AgeUtil } from './ageUtil'
import { DateUtil } from './dateUtil'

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

it("writes ages, months and weekdays in the words of the page's language", () => {
  document.documentElement.lang = 'fr'
  const date = new Date(2026, 11, 27, 9, 5)
  expect([AgeUtil.monthsToAgeString(13), DateUtil.formatDateWithTime(date), DateUtil.formatDateInWords(date)]).toEqual([
    expect.stringMatching(/^1.an 1.m\.$/),
    '27 déc. 26 09:05',
    expect.stringMatching(/^dimanche 27 décembre 2026/),
  ])
  document.documentElement.lang = 'en'
  expect([AgeUtil.monthsToAgeString(13), DateUtil.formatDateWithTime(date), DateUtil.formatDateInWords(date)]).toEqual([
    '1y 1m ',
    '27 Dec 26 9:05 am',
    'Sunday, December 27th 2026, 09:05:00',
  ])
})
