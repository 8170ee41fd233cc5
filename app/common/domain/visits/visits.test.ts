/*
 * Checks the questions that a visit entry answers about place and duration, and the two orders in
 * which stored documents are listed. The visit times carry no zone and are read as local, while
 * the document times have one, so that equal moments can be written differently.
 */
import { expect, it } from 'vitest'
import { PatientFileObservationsMapper, RecordsMapper } from './patientDocuments'
import { VisitHistoryEntry } from './visitHistory'

const aVisit = (fields: object) =>
  new VisitHistoryEntry({ uuid: 'visit', startDatetime: '2026-12-24T23:00', ...fields })

it('takes no visit without a location for one of an unknown location', () => {
  const [placed, unplaced] = [aVisit({ location: { uuid: 'opd' } }), aVisit({})]
  const answers = [
    placed.isFromCurrentLocation('opd'),
    placed.isFromCurrentLocation(null),
    unplaced.isFromCurrentLocation(undefined),
  ]
  expect(answers).toEqual([true, false, false])
})

// The last visit lasts just two hours but crosses midnight. What counts is the calendar date and
// not the length.
it.each([
  [null, true],
  ['2026-12-24T23:50', true],
  ['2026-12-25T01:00', false],
])('a visit that ends %s lasts one day: %s', (stopDatetime, isOneDay) => {
  expect(aVisit({ stopDatetime }).isOneDayVisit()).toBe(isOneDay)
})

it('lists documents by time and number, and groups them from the newest', () => {
  const concept = (name: string) => ({ uuid: name, name: { name }, names: [] }) as never
  const group = (name: string, ...files: [id: number, obsDatetime: string][]) => ({
    concept: concept(name),
    groupMembers: files.map(([id, obsDatetime]) => ({ id, obsDatetime, concept: concept('Document') })),
  })
  // 14:30 at +05:30 is 09:00 UTC, so files 2 and 3 have the same moment and their ids decide.
  const records = new PatientFileObservationsMapper().map([
    { obs: [group('Letter', [4, '2026-03-01T09:00:00Z'], [1, '2026-01-01T09:00:00Z'])], visit: { uuid: 'visit' } },
    { obs: [group('X-ray', [3, '2026-02-01T09:00:00Z'], [2, '2026-02-01T14:30:00+05:30'])] },
  ])
  expect(records.map(({ id, visitUuid }) => `${id} ${visitUuid}`)).toEqual([
    '1 visit',
    '2 undefined',
    '3 undefined',
    '4 visit',
  ])
  // Sorts `records` in place, so the oldest-first order has to be checked before this call. Newest
  // first is 4, 3, 2, 1, and the groups follow their first file: Letter with 4, then X-ray with 3.
  const groups = new RecordsMapper().map(records).map(one => [one.conceptName, ...one.records.map(({ id }) => id)])
  expect(groups).toEqual([
    ['Letter', 4, 1],
    ['X-ray', 3, 2],
  ])
})
