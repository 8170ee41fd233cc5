import type { EncounterTransaction, VisitRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'

export interface CountedVisit {
  /** None for a visit that the server has yet to make, or to tell of. */
  readonly uuid?: string
  readonly startDatetime: DateValue
  readonly encounters: readonly EncounterTransaction[]
}

const time = (value: DateValue) => Number(DateUtil.parse(value))
const day = DateUtil.getDateWithoutHours
const newestFirst = (a: EncounterTransaction, b: EncounterTransaction) =>
  time(b.encounterDateTime) - time(a.encounterDateTime)

/** A device isn't told when a visit is closed, so an open one lasts only to the last day on which it was used. */
function lasted({ startDatetime, stopDatetime }: VisitRecord, own: readonly EncounterTransaction[], at: DateValue) {
  if (stopDatetime) return time(startDatetime) <= time(at) && time(at) <= time(stopDatetime)
  const used = [startDatetime, ...own.map(({ encounterDateTime }) => encounterDateTime)].map(day)
  return day(startDatetime) <= day(at) && day(at) <= Math.max(...used)
}

/**
 * A patient's encounters by visit, both the newest first. One that is not sent counts to the visit during which it took
 * place. All others without a stored visit make one for each day: today's drugs are not those of last month's visit.
 */
export function countedVisits(
  encounters: readonly EncounterTransaction[],
  visits: readonly VisitRecord[],
): CountedVisit[] {
  const named = groupBy(encounters, ({ visitUuid }) => visitUuid)
  const visitOf = ({ visitUuid, encounterDateTime }: EncounterTransaction) =>
    visits.find(visit =>
      visitUuid ? visit.uuid === visitUuid : lasted(visit, named.get(visit.uuid) ?? [], encounterDateTime),
    )
  const placed = groupBy(encounters.toSorted(newestFirst), visitOf)
  const days = groupBy(placed.get(undefined) ?? [], ({ encounterDateTime }) => day(encounterDateTime))
  return [
    ...[...days.values()].map(ofDay => ({ startDatetime: ofDay.at(-1)?.encounterDateTime, encounters: ofDay })),
    ...visits.map(visit => ({
      uuid: visit.uuid,
      startDatetime: visit.startDatetime,
      encounters: placed.get(visit) ?? [],
    })),
  ].sort((a, b) => time(b.startDatetime) - time(a.startDatetime))
}

/** So many of the stored visits, with the others that lie among or after them. What is not sent is never left out. */
export function latestVisits(visits: readonly CountedVisit[], count?: number | null): readonly CountedVisit[] {
  const oldest = count && visits.filter(({ uuid }) => uuid)[count - 1]
  if (!oldest) return visits
  const end = visits.indexOf(oldest)
  return visits.filter(
    ({ uuid, encounters }, place) => place <= end || (!uuid && encounters.some(({ visitUuid }) => !visitUuid)),
  )
}
