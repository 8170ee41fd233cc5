/*
 * Builds a table of chosen findings, drugs and laboratory results for one patient, with a column
 * of entries per visit start or per encounter. diseaseSummary walks through the encounters in
 * scope, lets entriesOf collect what the request names, and groups the entries by date in a map.
 * It then cuts the dates down to the requested number and describes the concepts that still occur.
 * The order in which encountersIn delivers matters, both for which dates are kept and for which of
 * two entries with the same name survives.
 */
import type { NamedRecord } from '../../../../app/common/records/common'
import type { DrugOrderRecord, EncounterTransaction } from '../../../../app/common/records/encounter'
import { momentOf } from '../../hospital/dates'
import { findConcept } from '../../hospital/dictionary'
import type { Hospital } from '../../hospital/hospital'
import { labLinesOf } from '../../hospital/ordering/laboratory'
import { conceptInEncounter } from '../../hospital/records/observationRecord'
import { encountersIn, leavesOf, observationsOf } from '../../hospital/records/recordSearch'
import type { Request } from '../../http/answers'

/**
 * One cell of the table before it is placed; cellsOf later turns the name into its key.
 */
interface Entry {
  readonly name: string
  readonly value: unknown
  readonly abnormal?: unknown
}

const doseOf = ({ dosingInstructions: dosing }: DrugOrderRecord) =>
  `${dosing?.dose} ${dosing?.doseUnits}, ${dosing?.frequency}`

const HALF_A_DAY = 12 * 60 * 60_000

/** Not by the calendar: midnight may fall between a consultation and its sample. */
const isSampleOf = ({ encounterDateTime }: EncounterTransaction, takenAt: string) =>
  Math.abs(Number(momentOf(takenAt)) - Number(momentOf(encounterDateTime))) < HALF_A_DAY

function entriesOf(hospital: Hospital, encounter: EncounterTransaction, request: Request): Entry[] {
  // A list the request does not send gives undefined here, so nothing of that kind gets through
  // the filter.
  const named = (list: string) => (entry: Entry) => request.req.queries(list)?.includes(entry.name)
  // A coded value is shown by its name, any other by its text: { name: 'Yes' } becomes "Yes" and
  // 37.5 becomes "37.5".
  const findings = leavesOf(observationsOf([encounter], [])).map(({ concept, value, abnormal }) => ({
    name: String(concept.name),
    value: String((value as NamedRecord | null)?.name ?? value),
    abnormal,
  }))
  const drugs = (encounter.drugOrders ?? [])
    .filter(({ action }) => action !== 'DISCONTINUE')
    .map(order => ({ name: String((order.concept as NamedRecord).name), value: doseOf(order) }))
  // The laboratory lines are fetched for the whole patient, so time ties them to the encounter. A
  // sample taken at 01:00 belongs to a consultation at 22:00 the evening before, 3 hours apart;
  // one exactly 12 hours away does not.
  const results = labLinesOf(hospital, encounter.patientUuid)
    .filter(({ accessionDateTime }) => isSampleOf(encounter, accessionDateTime))
    .map(({ testName, result, abnormal }) => ({ name: testName, value: result, abnormal }))
  return [
    ...findings.filter(named('obsConcepts')),
    ...drugs.filter(named('drugConcepts')),
    ...results.filter(named('labConcepts')),
  ]
}

/**
 * A name without a concept still gives a row, with the full name standing in for the short one and
 * no limits or units.
 */
function detailsOf(fullName: string) {
  const { shortName, lowNormal, hiNormal, units } = conceptInEncounter(findConcept(fullName)?.uuid ?? '') ?? {}
  return { fullName, name: shortName ?? fullName, lowNormal, hiNormal, units }
}

/** Chosen findings, drugs and results, by the start of their visit or by their encounter. */
export function diseaseSummary(hospital: Hospital, request: Request) {
  const { patientUuid, visit, numberOfVisits, groupBy, startDate, endDate, initialCount, latestCount } =
    request.req.query()
  const scope = { patientUuid, visitUuids: visit ? [visit] : [], numberOfVisits: Number(numberOfVisits) }
  const dates = new Map<string, Entry[]>()
  for (const encounter of encountersIn(hospital, scope)) {
    const at = Number(momentOf(encounter.encounterDateTime))
    // Both bounds are inclusive. A bound that comes out as NaN excludes nothing, since comparisons
    // with NaN are false.
    if (at < Number(momentOf(startDate)) || at > Number(momentOf(endDate))) continue
    const date = String(
      groupBy === 'encounters'
        ? encounter.encounterDateTime
        : hospital.visits.find(encounter.visitUuid ?? '')?.startDatetime,
    )
    const entries = entriesOf(hospital, encounter, request)
    // Entries of an encounter met later go in front. cellsOf lets the last of equal names win, so
    // for one date the value from the encounter met first is kept.
    if (entries.length) dates.set(date, [...entries, ...(dates.get(date) ?? [])])
  }
  // Places count from 0 in the order the dates were first met, and latestCount takes from the
  // front. Of 5 dates, latestCount 2 and initialCount 1 keep the places 0, 1 and 4. A count that
  // is missing becomes NaN and adds none; with neither, all dates stay.
  const kept = [...dates].filter(
    (_, place) =>
      !(initialCount || latestCount) || place < Number(latestCount) || place >= dates.size - Number(initialCount),
  )
  const found = new Set(kept.flatMap(([, entries]) => entries.map(({ name }) => name)))
  // Fixes the order of conceptDetails: findings, laboratory, drugs, and within these the order of
  // the request.
  const asked = ['obsConcepts', 'labConcepts', 'drugConcepts'].flatMap(list => request.req.queries(list) ?? [])
  const cellsOf = (entries: Entry[]) => Object.fromEntries(entries.map(({ name, ...cell }) => [name, cell]))
  return {
    conceptDetails: asked.filter(name => found.has(name)).map(detailsOf),
    tabularData: Object.fromEntries(kept.map(([date, entries]) => [date, cellsOf(entries)])),
  }
}
