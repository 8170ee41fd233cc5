import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { calculateUniformDose, dosesOfDay, exactly } from '../dose'
import { isInRange } from './frequencyBounds'
import type { Line } from './line'
import { DURATION_UNITS, type DurationUnit } from './treatmentConfig'

const daysIn = (units: readonly DurationUnit[], unit: unknown) => units.find(({ name }) => name === unit)?.factor

/** Not a number without a duration. A hospital's list may name a usual unit without its days. */
export const daysOf = (duration: unknown, unit: unknown, units: readonly DurationUnit[] = []): number =>
  (Number(duration) || Number.NaN) * (daysIn(units, unit) || daysIn(DURATION_UNITS, unit) || 1)

interface Timed {
  readonly duration?: number | null
  readonly durationUnits?: string
  readonly effectiveStartDate?: DateValue
  readonly autoExpireDate?: DateValue
}

/**
 * The name that this hospital's settings have for the unit of a saved order. The server tells it in the language of
 * whoever asks, so that one which nobody knows is found by the time that the order lasts.
 */
export function unitOf({ duration, durationUnits, ...order }: Timed, units: readonly DurationUnit[] = []) {
  const known = [...units, ...DURATION_UNITS]
  if (!durationUnits || known.some(({ name }) => name === durationUnits)) return durationUnits
  const [start, end] = [order.effectiveStartDate, order.autoExpireDate].map(date => DateUtil.parse(date))
  const days = start && end ? (Number(end) - Number(start)) / 86_400_000 / Number(duration) : 0
  // The server's months have 28 to 31 days.
  return known.find(({ factor = 0 }) => Math.abs(days - factor) < factor / 10)?.name ?? durationUnits
}

/** A hospital may have a unit that is shorter than a day. */
export const endAfter = (start: Date, days: number): Date =>
  Number.isInteger(days) ? DateUtil.addDays(start, days) : DateUtil.addSeconds(start, Math.round(days * 86_400))

/** The server, and a device that has not sent the order, don't know a hospital's own units. */
export const isCountedOtherwise = ({ duration, durationInDays, durationUnit }: Line): boolean =>
  Boolean(duration) && daysOf(duration, durationUnit, DURATION_UNITS) !== durationInDays

/** Not a number for a frequency that the hospital doesn't know. */
const timesPerDay = ({ config, uniformDosingType: { frequency } }: Line): number =>
  frequency ? (config?.frequencies.find(({ name }) => name === frequency)?.frequencyPerDay ?? Number.NaN) : 0

/** What has to be handed out, in whole units. */
export function quantityOf(line: Line): number {
  const perDay = line.isUniformDosingType()
    ? (calculateUniformDose(line.uniformDosingType) ?? 0) * timesPerDay(line)
    : dosesOfDay(line.variableDosingType).reduce((sum, dose) => sum + dose)
  return Math.ceil(exactly(perDay * line.durationInDays))
}

/** The unit that the tab names for the line's frequency; the last range that holds it wins. */
export function defaultDurationUnitOf(line: Line): string | undefined {
  if (!line.getFrequency()) return undefined
  const ranges = line.config?.inputOptionsConfig.frequencyDefaultDurationUnitsMap
  return ranges?.findLast(range => isInRange(timesPerDay(line), range))?.defaultDurationUnit
}

/** Whether the patient is to take the same each time: as much, as often, and in the same way. */
export function hasSameDose(one: Line, other: Line): boolean {
  const doseOf = (line: Line) => [
    line.isUniformDosingType() ? calculateUniformDose(line.uniformDosingType) : dosesOfDay(line.variableDosingType),
    ...[line.getFrequency(), line.doseUnits, line.route, line.writtenDose?.dose].map(value => value || null),
  ]
  return JSON.stringify(doseOf(one)) === JSON.stringify(doseOf(other))
}

/** Whether the directions for the patient are the same in every way, but for how long. */
export const hasSameDirections = (one: Line, other: Line): boolean =>
  hasSameDose(one, other) &&
  one.asNeeded === other.asNeeded &&
  (one.instructions || '') === (other.instructions || '') &&
  (one.additionalInstructions || '') === (other.additionalInstructions || '')
