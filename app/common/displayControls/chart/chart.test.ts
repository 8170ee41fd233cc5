/*
 * Checks how lines and a configuration become chart settings, and how numbers are written, without
 * drawing anything. Most cases build lines through `aLine`, set them against a small configuration
 * from `against`, and compare the x places, axes, limits or texts that come out.
 */
import { expect, it } from 'vitest'
import { decimalFilter } from '../decimalFilter'
import { type ChartConfig, chartSettings, pointText, rounded, ySpan } from './chartSettings'
import { ObservationGraphLine } from './observationGraphLine'

/**
 * The name of the x quantity decides how x is read: `Age` as months, `When` as a moment, any other
 * as a plain number.
 */
const against = (xAxisConcept: string, yAxisConcepts: string[]): ChartConfig => ({
  xAxisConcept,
  yAxisConcepts,
  lowNormal: 0,
  hiNormal: 20,
  displayForAge: () => xAxisConcept === 'Age',
  displayForObservationDateTime: () => xAxisConcept === 'When',
})

/**
 * A line without units becomes a reference line. Its x is stored under three names, so the same
 * line fits each x quantity used here.
 */
function aLine(name: string, units: string | undefined, points: readonly (readonly [unknown, unknown])[] = []) {
  const line = new ObservationGraphLine({ name, units, reference: !units })
  for (const [x, y] of points) line.addPoint({ Age: x, When: x, Height: x, [name]: y })
  return line
}

it('keeps a measured 0 and every value of one x, in order, with gaps where a line has no point', () => {
  const pain = aLine('Pain', 'points', [
    [3, 0],
    [1, 5],
    [2, null],
    [2, ''],
    [3, 4],
  ])
  // Pain loses its null and empty values at 2, so only Weight puts 2 on the axis. Pain has 3
  // twice, with 0 and then 4, so 3 gets two places.
  const { xValues, series } = chartSettings(against('Height', []), [pain, aLine('Weight', 'kg', [[2, 9]])])
  expect(xValues).toEqual([1, 2, 3, 3])
  expect(series.map(({ values }) => values)).toEqual([
    [5, null, 0, 4],
    [null, 9, null, null],
  ])
})

it.each([
  [['kg', 'cm', 'kg'], ['y', 'y2', 'y'], ['kg', 'cm'], []],
  [['cm', 'kg'], ['y', 'y2'], ['cm', 'kg'], []],
  [['kg', undefined], ['y', 'y'], ['kg'], []],
  [['kg'], ['y'], ['kg'], [0, 20]],
])('gives lines in %j the axes %j', (units, axesOfLines, labels, normal) => {
  // The names differ, so there are as many y concepts as lines; the normal range appears only when
  // there is exactly one.
  const lines = units.map((unit, place) => aLine(`Line ${place}`, unit))
  const { series, axes, limits } = chartSettings(
    against(
      'Age',
      lines.map(({ name }) => name),
    ),
    lines,
  )
  expect([series.map(({ axis }) => axis), axes.map(({ label }) => label)]).toEqual([axesOfLines, labels])
  expect(limits.map(({ value }) => value)).toEqual(normal)
})

it('shows one value on a scale of its own size, and the normal range whole', () => {
  // 5% of 40 is 2 on either side. For 0 that would be no room at all, so 1 is used.
  expect(ySpan(40, 40, [])).toEqual([38, 42])
  expect(ySpan(0, 0, [])).toEqual([-1, 1])
  expect(ySpan(40, 41, [{ text: 'low', value: 36 }])).toEqual([36, 41])
})

it('has no point for an empty cell of a file', () => {
  const values = [
    { Age: '1', P50: '4.5' },
    { Age: '2', P50: '' },
    { Age: ' ', P50: '5.5' },
    { Age: '3', P50: ' ' },
  ]
  // A plain record skips the filter in `addPoint`, so `chartSettings` itself has to drop the
  // blanks.
  const { xValues, series } = chartSettings(against('Age', ['P50']), [{ name: 'P50', reference: true, values }])
  expect([xValues, series[0]?.values]).toEqual([[1], [4.5]])
})

it('refuses a third unit', () => {
  // Having no unit counts as a unit of its own here.
  const lines = ['kg', 'cm', undefined].map(unit => aLine('Line', unit))
  expect(() => chartSettings(against('Age', []), lines)).toThrow('more than 2 units')
})

it.each([
  ['Age', 25.5, '2y 1m 15d'],
  ['When', new Date(2026, 11, 24, 9), '24 Dec 26'],
  ['Height', 84.126, '84.13'],
])('says a point on the axis %s in its own words', (quantity, x, text) => {
  const { xValues, xText } = chartSettings(against(quantity, []), [aLine('Weight', 'kg', [[x, 9]])])
  expect(xValues.map(xText)).toEqual([text])
})

it('shows a dose as it was given', () => {
  const doses = [0.5, '7.5', '2.0', 0, null, '', ' ', 'Stop', undefined]
  expect(doses.map(decimalFilter)).toEqual([0.5, 7.5, 2, 0, '', '', ' ', 'Stop', undefined])
})

it('tells a point with all the decimals that were measured, and the decimal sign of the language', () => {
  expect([0.004, 1.015, 0.1 + 0.2].map(pointText)).toEqual(['0.004', '1.015', '0.3'])
  document.documentElement.lang = 'es'
  const texts = [pointText(1.015), rounded(67.5)]
  // Set back before the expectation, so that a failure does not leave Spanish to later tests.
  document.documentElement.lang = 'en'
  expect(texts).toEqual(['1,015', '67,5'])
})
