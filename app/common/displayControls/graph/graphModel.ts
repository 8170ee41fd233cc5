/*
 * Turns observations into the lines of a graph. Each observation is matched to a wanted y concept
 * and given an x value by a function chosen once from the kind of x axis; then the points are
 * grouped into lines, stripped of those without a place, and sorted. Besides returning the lines,
 * it changes the config it is given.
 */
import type { ObservationRecord } from '../../records/encounter'
import { AgeUtil } from '../../util/dates/ageUtil'
import { calendarDay } from '../../util/dates/calendarDay'
import { instantOf } from '../../util/dates/instantOf'
import { groupBy } from '../../util/groupBy'
import { ObservationGraphLine } from '../chart/observationGraphLine'
import { sameName } from '../observation/displayEntries'
import type { ObservationGraphConfig } from './observationGraphConfig'

interface Person {
  readonly birthdate?: string | null
}

const timeOf = ({ observationDateTime }: ObservationRecord) => instantOf(observationDateTime)

/** Tells where on the x axis an observation lies; nowhere when the other concept was not observed with it. */
function xAxisOf(
  observations: readonly ObservationRecord[],
  person: Person | undefined,
  config: ObservationGraphConfig,
) {
  if (config.displayForObservationDateTime()) return (time: number) => new Date(time)
  if (config.displayForAge()) return (time: number) => AgeUtil.differenceInMonths(calendarDay(person?.birthdate), time)
  // For a concept on the x axis, its observations are indexed by instant, so a y value finds its
  // partner just when both were recorded at the same moment. If several were, the first one
  // counts.
  const partners = groupBy(
    observations.filter(({ concept }) => sameName(concept.name, config.xAxisConcept)),
    timeOf,
  )
  return (time: number) => partners.get(time)?.[0]?.value
}

/** A line for each concept and unit, its points from left to right; then the reference lines, which join the config. */
function create(
  observations: readonly ObservationRecord[],
  person: Person | undefined,
  config: ObservationGraphConfig,
  referenceLines: readonly ObservationGraphLine[] = [],
): ObservationGraphLine[] {
  const xAt = xAxisOf(observations, person, config)
  // The point takes the name as the settings spell it, so "weight" and "Weight" end up on one
  // line. Observations of other concepts, such as the one on the x axis, yield no point.
  const points = observations.flatMap(observation => {
    const { concept, value } = observation
    const name = config.yAxisConcepts.find(wanted => sameName(wanted, concept.name))
    return name ? [{ name, units: concept.units as string | undefined, value, x: xAt(timeOf(observation)) }] : []
  })
  const lines = [...groupBy(points, ({ name, units }) => `${name}\n${units ?? ''}`).values()].map(ofLine => {
    const line = new ObservationGraphLine({ name: ofLine[0]?.name ?? '', units: ofLine[0]?.units })
    // Null and blank text must go first because Number() makes 0 of them, while a real 0 stays. If
    // no point is left, the line is kept with no values.
    const placed = ofLine.filter(({ x }) => (x ?? '') !== '' && Number.isFinite(Number(x)))
    for (const { x, value } of placed.sort((a, b) => Number(a.x) - Number(b.x)))
      line.addPoint({ [config.xAxisConcept]: x, [line.name]: value })
    return line
  })
  // A new array is assigned because the old one belongs to the shared settings. With curves P3,
  // P50 and P97, ["Weight"] becomes four names here and stays one name there.
  config.yAxisConcepts = [...config.yAxisConcepts, ...referenceLines.map(({ name }) => name)]
  return [...lines, ...referenceLines]
}

export const GraphModel = { create }
