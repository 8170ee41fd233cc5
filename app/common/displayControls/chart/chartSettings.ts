import { measurementText } from '../../domain/obs/writtenValue'
import { AgeUtil } from '../../util/dates/ageUtil'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { GraphLineRecord } from './observationGraphLine'

/** What the chart reads of a graph's configuration. */
export interface ChartConfig {
  readonly xAxisConcept?: string
  readonly yAxisConcepts: readonly string[]
  /** Stands behind the name of the x quantity. */
  readonly unit?: string | null
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
  displayForAge(): boolean
  displayForObservationDateTime(): boolean
}

export type Axis = 'y' | 'y2'

export interface Series {
  readonly name: string
  readonly units?: string
  readonly axis: Axis
  readonly isReference: boolean
  /** One for each x value; null where this line has no point. */
  readonly values: (number | null)[]
}

/** All that is drawn, whichever way. */
export interface ChartSettings {
  /** Ascending. Moments are milliseconds. */
  readonly xValues: number[]
  readonly xLabel: string
  xText(value: number): string
  readonly series: readonly Series[]
  readonly axes: readonly { readonly axis: Axis; readonly label?: string }[]
  readonly limits: readonly { readonly text: 'low' | 'high'; readonly value: number }[]
}

export const rounded = (value: number) => measurementText(Math.round(value * 100) / 100)

/** A measured value keeps its decimals, without the noise of arithmetic: 0.004 is not 0, nor 1.015 the same as 1.01. */
export const pointText = (value: number) => measurementText(Number(value.toPrecision(10)))

const unitsOf = (line: GraphLineRecord) => line.units || undefined

function xTextOf(config: ChartConfig): ChartSettings['xText'] {
  if (config.displayForAge()) return months => AgeUtil.monthsToAgeString(months).trim() || '0'
  return config.displayForObservationDateTime() ? time => String(DateUtil.formatDateWithoutTime(time)) : rounded
}

/** The cells of a file are texts, and an empty one is no 0. */
const numberIn = (value: unknown) => (String(value ?? '').trim() ? Number(value) : Number.NaN)

/** The y values of a line by their x. There may be several: one weight can go with two heights. */
function pointsOf(line: GraphLineRecord, config: ChartConfig): Map<number, number[]> {
  const points = new Map<number, number[]>()
  const isTime = config.displayForObservationDateTime()
  for (const point of line.values ?? []) {
    const given = point[config.xAxisConcept ?? '']
    const x = numberIn(isTime ? DateUtil.parse(given as DateValue)?.getTime() : given)
    const y = numberIn(point[line.name])
    if (Number.isFinite(x) && Number.isFinite(y)) points.set(x, [...(points.get(x) ?? []), y])
  }
  return points
}

/** One place along the x axis for each value, and one more whenever a line has it again. */
function placesOf(lines: readonly Map<number, number[]>[]) {
  const xValues = [...new Set(lines.flatMap(points => [...points.keys()]))].sort((one, other) => one - other)
  return xValues.flatMap(x => {
    const length = Math.max(...lines.map(points => points.get(x)?.length ?? 0))
    return Array.from({ length }, (_, turn) => ({ x, turn }))
  })
}

function limitsOf({ yAxisConcepts, lowNormal, hiNormal }: ChartConfig): ChartSettings['limits'] {
  if (yAxisConcepts.length !== 1) return []
  const limits = [['low', lowNormal] as const, ['high', hiNormal] as const]
  return limits.flatMap(([text, value]) => (typeof value === 'number' ? [{ text, value }] : []))
}

export function chartSettings(config: ChartConfig, lines: readonly GraphLineRecord[]): ChartSettings {
  const units = [...new Set(lines.map(unitsOf))]
  if (units.length > 2) throw new Error('Cannot display line graphs with concepts that have more than 2 units')
  const [first, second] = units
  const points = lines.map(line => pointsOf(line, config))
  const places = placesOf(points)
  return {
    xValues: places.map(({ x }) => x),
    xLabel: `${config.xAxisConcept ?? ''}${config.unit ?? ''}`,
    xText: xTextOf(config),
    series: lines.map((line, index) => ({
      name: line.name,
      units: unitsOf(line),
      axis: second && unitsOf(line) === second ? 'y2' : 'y',
      isReference: Boolean(line.reference),
      values: places.map(({ x, turn }) => points[index]?.get(x)?.[turn] ?? null),
    })),
    axes: [{ axis: 'y', label: first }, ...(second ? [{ axis: 'y2', label: second } as const] : [])],
    limits: limitsOf(config),
  }
}

/**
 * What a y axis has to show. The normal range is in sight, however far the values are from it; and one value alone gets
 * no axis from 0 to its double, on which a fever would look like any other temperature.
 */
export function ySpan(min: number, max: number, limits: ChartSettings['limits']): [number, number] {
  const normal = limits.map(({ value }) => value)
  const [from, to] = [Math.min(min, ...normal), Math.max(max, ...normal)]
  const room = from === to ? Math.abs(from) * 0.05 || 1 : 0
  return [from - room, to + room]
}

const COLOURS = ['#0b665d', '#b3500f', '#27509b', '#8c2f7f', '#14252c']
const DASHES = [[], [10, 5], [3, 4], [12, 4, 3, 4]]

/** Lines differ in more than colour: they are printed in black too. */
export function strokeOf({ isReference }: Series, place: number): { colour: string; dash: number[] } {
  if (isReference) return { colour: '#7c8d92', dash: [2, 4] }
  return { colour: COLOURS[place % COLOURS.length] ?? '', dash: DASHES[place % DASHES.length] ?? [] }
}
