// @vitest-environment node
import { expect, it } from 'vitest'
import { TabularLabOrderResults } from './tabularLabOrderResults'

/** One value a day, of a test of its own. */
const days = [1, 2, 3, 4, 5]
/**
 * Day n has a value only for test n, so the filled cells form a diagonal. The values are reversed
 * to show that the choice goes by time and not by their order in the list.
 */
const table = () => ({
  dates: days.map(index => ({ index, date: `0${index}-Mar-2016` })),
  orders: days.map(index => ({ index, testName: `Test ${index}`, minNormal: 0, maxNormal: 5 })),
  values: days
    .map(day => ({
      dateIndex: day,
      testOrderIndex: day,
      result: String(day),
      accessionDateTime: new Date(2016, 2, day).getTime(),
    }))
    .reverse(),
})

it.each([
  [{ initialAccessionCount: 2 }, [1, 2]],
  [{ latestAccessionCount: 1 }, [5]],
  [{ initialAccessionCount: 3, latestAccessionCount: 3 }, days],
  [{}, days],
])('keeps the dates and tests of the results asked for by %j', (config, kept) => {
  // With 3 first and 3 last of five, places 0 to 2 and 2 to 4 overlap at day 3, which is still
  // kept once.
  const results = new TabularLabOrderResults(table(), config)
  expect(results.getTestOrderLabels().map(({ index }) => index)).toEqual(kept)
  expect(results.getDateLabels().map(({ date }) => date)).toEqual(kept.map(day => new Date(2016, 2, day)))
})

it('finds the results of a cell', () => {
  const results = new TabularLabOrderResults(table())
  expect(results.getResult({ index: 2 }, { index: 2 })).toMatchObject([{ result: '2' }])
  expect(results.getResult({ index: 2 }, { index: 3 })).toEqual([{ result: ' ' }])
  // The first range is false because its lower bound of 0 counts as no bound.
  expect([
    results.hasUploadedFiles({ index: 2 }, { index: 2 }),
    results.hasRange({ index: 1, minNormal: 0, maxNormal: 5 }),
    results.hasRange({ index: 1, minNormal: 1, maxNormal: 5 }),
  ]).toEqual([false, false, true])
})
