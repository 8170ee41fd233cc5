import type { DisplayEntry } from '../../domain/obs/observation'
import type { DateValue } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'
import { groupBy } from '../../util/groupBy'

export interface ObservationGroup<Entry = DisplayEntry> {
  readonly key: string
  readonly value: readonly Entry[]
  readonly date: DateValue
}

const MINUTE = 60_000

/** A group for each minute, the newest first. */
function groupByEncounterDate(entries: readonly DisplayEntry[]): ObservationGroup[] {
  const timed = entries
    .map(entry => ({ entry, time: instantOf(entry.encounterDateTime), weight: Number(entry.sortWeight) || 0 }))
    .sort((a, b) => b.time - a.time || a.weight - b.weight)
  return [...groupBy(timed, ({ time }) => Math.floor(time / MINUTE) * MINUTE)].map(([minute, ofMinute]) => ({
    key: String(minute),
    value: ofMinute.map(({ entry }) => entry),
    date: minute,
  }))
}

/** A group for each entry, in the order given. */
const persistOrderOfConceptNames = (entries: readonly DisplayEntry[]): ObservationGroup[] =>
  entries.map((entry, place) => ({ key: String(place), value: [entry], date: entry.encounterDateTime as DateValue }))

export const GroupingFunctions = { groupByEncounterDate, persistOrderOfConceptNames }
