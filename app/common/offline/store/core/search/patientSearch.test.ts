// @vitest-environment node
import { beforeAll, describe, expect, it } from 'vitest'
import type { PatientRecord } from '../../../../records/patient'
import type { PatientSearchParameters } from '../../../../records/patientSearch'
import { anEncounter, aPatient, attributeTypes, people } from '../../../../records/testRecords'
import { memoryDatabases } from '../memoryDatabases'
import { type StoreOperations, storeOperations } from '../operations'

/**
 * One store for the tests down to the changing patient, filled once. The exact lists in the first
 * table hold only while the later tests have not yet added their patients, so the order of the
 * tests matters.
 */
let store: StoreOperations

/**
 * Each brings an edge case: `emile` has an accent and signs that mean something in patterns,
 * `gone` is voided and must not turn up though the name begins with `mee`, and `nameless` has
 * empty names and the oldest date.
 */
const others = {
  emile: aPatient({
    givenName: 'Émile',
    familyName: 'Ram [B]',
    identifier: 'ZAN1.5',
    village: 'Bara (North)',
    dateCreated: '2026-12-06T10:00:00Z',
  }),
  gone: aPatient({ givenName: 'Meenakshi', voided: true }),
  nameless: aPatient({ givenName: '', familyName: '', identifier: 'ZAN7_7', dateCreated: '2020-01-01T00:00:00Z' }),
}

beforeAll(async () => {
  // The clock stands still, so ages and periods stay the same. With a `duration` of 14, `emile`,
  // created on 6 December, falls outside.
  store = storeOperations(await memoryDatabases(), 'Zanvik', () => new Date('2026-12-26T10:00:00Z'))
  store.insertReferenceData('PersonAttributeType', { results: Object.values(attributeTypes) }, null)
  for (const patient of [...Object.values(people), ...Object.values(others)]) store.createPatient({ patient })
  // This visit brings `samir` into the search for those created or seen lately.
  store.insertEncounterData(anEncounter({ patientUuid: people.samir.uuid, encounterDateTime: '2026-12-23T08:00:00Z' }))
})

const everybody = { ...people, ...others }
/**
 * Gives the short name for a uuid, so that a failed test shows `meena` and not an identifier. A
 * patient from outside these lists shows as undefined.
 */
const nameOf = (uuid: string | undefined) => Object.entries(everybody).find(([, person]) => person.uuid === uuid)?.[0]
const found = (parameters: PatientSearchParameters) =>
  store.search(parameters).data.pageOfResults.map(({ uuid }) => nameOf(uuid))

describe('finds patients, newest first,', () => {
  const phone = { patientAttributes: ['phoneNumber'] }
  // The order of the names counts. The first `%` stands for one character, so `m%ena` finds Meena;
  // the second in `m%e%a` is a plain sign and finds nobody. `asha%` must not take the line break
  // between two values for that character. For `2009 1207` the index does offer Meena, because her
  // identifiers stand together there, so a later check of each single value has to turn her down.
  // `startIndex: 3` skips the first three of the five found by nothing.
  it.each<[string, PatientSearchParameters, string[]]>([
    ['by nothing', { q: '' }, ['meera', 'emile', 'meena', 'samir', 'nameless']],
    ['by part of a name in any case', { q: 'mEE' }, ['meera', 'meena']],
    ['by one letter', { q: 'k' }, ['meera', 'meena', 'samir']],
    ['by a name without its accent', { q: 'emile' }, ['emile']],
    ['by a name with an accent that it lacks', { q: 'sàmir' }, ['samir']],
    ['by words of which each is in some name', { q: 'kun  mee' }, ['meera']],
    ['by words in a name and in an identifier', { q: 'mee 2009' }, ['meena']],
    ['not by words in two different identifiers', { q: '2009 1207' }, []],
    ['by any identifier', { identifier: '44-12' }, ['meena']],
    ['by an identifier with its prefix', { identifier: '20', identifierPrefix: 'ZAN2013' }, ['meera']],
    ['by an identifier with a blank behind its prefix', { identifier: 'zan 200900' }, ['meena']],
    ['by any one character for the first %', { q: 'm%ena' }, ['meena']],
    ['not across two values for the first %', { q: 'asha%' }, []],
    ['by the second % as it stands', { q: 'm%e%a' }, []],
    ['by signs as they stand', { q: "o'k" }, ['samir']],
    ['not by what the index would take for its own signs', { q: 'mee" OR "sam *' }, []],
    ['by brackets as they stand', { q: '[b]' }, ['emile']],
    ['not by a full stop for another character', { identifier: '200.00' }, []],
    ['by a full stop', { q: '1.5' }, ['emile']],
    ['not by an underscore for another character', { q: '7_7_' }, []],
    ['by a phone number', { customAttribute: '+91 98', ...phone }, ['meena']],
    ['not in attributes of other types', { customAttribute: '98765', patientAttributes: ['fatherName'] }, []],
    [
      'by part of an address',
      { addressFieldName: 'city_village', addressFieldValue: 'RAMP' },
      ['meena', 'samir', 'nameless'],
    ],
    [
      'by parentheses that come with a backslash',
      { addressFieldName: 'cityVillage', addressFieldValue: 'bara \\(north\\)' },
      ['emile'],
    ],
    ['not in other parts of the address', { addressFieldName: 'country', addressFieldValue: 'Rampur' }, []],
    ['by no field that the address lacks', { addressFieldName: 'uuid FROM patient --', addressFieldValue: 'a' }, []],
    ['by all conditions at once', { q: 'mee', addressFieldName: 'cityVillage', addressFieldValue: 'bhad' }, ['meera']],
    ['created or seen lately', { q: '', duration: 14 }, ['meera', 'samir']],
    ['from a later page', { q: '', startIndex: 3 }, ['samir', 'nameless']],
  ])('%s', (_, parameters, names) => expect(found(parameters)).toEqual(names))
})

it('shows of each patient what a list needs', () => {
  // The address field comes without a value, so it does not narrow the search but still names the
  // part of the address to show.
  const [row] = store.search({ identifier: 'ZAN200900', addressFieldName: 'city_village' }).data.pageOfResults
  // Further identifiers and attributes come as JSON text, whereas the address is an object that
  // has the field under both spellings, the column's and the one asked for.
  expect(row).toMatchObject({
    givenName: 'Meena',
    age: 34,
    identifier: 'ZAN200900',
    extraIdentifiers: '{"National ID":"44-1207"}',
    customAttribute: '{"phoneNumber":"+91 98765 43210"}',
    addressFieldValue: { cityVillage: 'Rampur', city_village: 'Rampur' },
    image: '../images/blank-user.png',
  })
})

it('answers fifty patients a page, whether many or few hold the typed text, also of thousands who were imported at one moment', () => {
  // Of the 2100, every thirtieth is a Tulsika, which makes 70, and every seventh is created a day
  // later, which makes 300. `tulsi` is part of both names, so all of them hold it.
  const imported = Array.from({ length: 2100 }, (_, number) =>
    aPatient({
      givenName: number % 30 ? 'Tulsi' : 'Tulsika',
      dateCreated: number % 7 ? '2027-01-01T00:00:00Z' : '2027-01-02T00:00:00Z',
    }),
  )
  store.writeGroup(imported.map(patient => ({ operation: 'createPatient', args: [{ patient }] })))
  // The sort is stable, so after the reversal those of the same date stay with the last imported
  // first. That is what the index gives, where later arrivals within a second get higher
  // positions.
  const newestFirst = [...imported]
    .reverse()
    .sort((a, b) => JSON.stringify(b.person.auditInfo).localeCompare(JSON.stringify(a.person.auditInfo)))
  // The page from 280 crosses from the 300 of the later day to the others; those from 2080 and
  // from 50 are last pages with 20 patients left.
  for (const [q, startIndex] of [
    ['tulsi', 0],
    ['tulsi', 280],
    ['tulsi', 2080],
    ['tulsika', 0],
    ['tulsika', 50],
  ] as const) {
    const holders = newestFirst
      .filter(({ person }) => person.names?.[0]?.givenName?.toLowerCase().includes(q))
      .map(({ uuid }) => uuid)
    expect(store.search({ q, startIndex }).data.pageOfResults.map(({ uuid }) => uuid)).toEqual(
      holders.slice(startIndex, startIndex + 50),
    )
  }
}, 30_000)

it('finds a patient by what is stored last, however often that changes within one download', () => {
  // The uuid stays the same, so each call is a new state of one patient, not another patient.
  const named = (givenName: string, changes = {}) => aPatient({ uuid: 'changing', givenName, ...changes })
  const storeAll = (...patients: PatientRecord[]) =>
    store.writeGroup(patients.map(patient => ({ operation: 'createPatient', args: [{ patient }] })))
  const counts = () => ['xena', 'yuna', 'zora'].map(q => store.search({ q }).data.pageOfResults.length)
  // The date before 1970 gives a negative position, -14,256,000 seconds times a million, and Zora
  // moves the patient away from it again. The abandoned position is still noted as due, but has no
  // row in `patient_search` any more and so adds no text.
  storeAll(named('Xena'), named('Yuna', { dateCreated: '1969-07-20T00:00:00Z' }), named('Zora'))
  expect(counts()).toEqual([0, 0, 1])
  // The date cannot be read, so the group fails at its second patient. Xena, written just before,
  // must be undone with it, which leaves Zora.
  expect(() => storeAll(named('Xena'), named('Yuna', { dateCreated: 'never' }))).toThrow('created')
  expect(counts()).toEqual([0, 0, 1])
  // Voiding takes the patient out of the search, and the next group shows that storing it unvoided
  // brings it back.
  storeAll(named('Xena'), named('Xena', { voided: true }))
  expect(counts()).toEqual([0, 0, 0])
  storeAll(named('Yuna'))
  expect(counts()).toEqual([0, 1, 0])
})

// Typed text comes first, stored name second. Some pairs differ in how Unicode writes the same
// letter, as `é` in one piece or as `e` with a mark; others in signs without width, in typeset
// apostrophes, hyphens and blanks, or in letters that do not come apart into a base and a mark,
// such as `Đ` and `œ`.
it.each([
  ['ΚΩΣ', 'ΚΩΣΤΑΣ'],
  ['κωστασ', 'Κωστας'],
  ['İzm', 'İzmir'],
  ['izm', 'İzmir'],
  ['ISI', 'Işık Isıl'],
  ['jose\u0301', 'Jos\u00e9'],
  ['JOS\u00c9', 'Jose\u0301'],
  ['बड\u093cा', 'ब\u095cा'],
  ['ब\u095cा', 'बड\u093cा'],
  ['आर्या', '\u200fआर्\u200dया'],
  ["O'Brien", 'O\u2019Brien'],
  ['O\u2018Brien', "O'Brien"],
  ['anne-marie', 'Anne\u2011Marie'],
  ['San\u00a0Juan', 'San Juan'],
  ['dang thi anh', 'Đặng Thị Ánh'],
  ['ĐẶNG', 'Dang'],
  ['sacre-coeur', 'Sacré-Cœur'],
  ['\u0627\u062d\u0645\u062f', '\u0623\u064e\u062d\u0652\u0645\u064e\u062f'],
  ['\u0641\u0627\u0637\u0645\u0647', '\u0641\u0627\u0637\u0645\u0629'],
  ['जरीना', 'ज़रीना'],
])('finds by "%s" the patient and the place %s', async (typed, name) => {
  // A store for each pair, so that the one patient found cannot come from another row of the
  // table.
  const own = storeOperations(await memoryDatabases(), 'Zanvik')
  own.createPatient({ patient: aPatient({ givenName: name }) })
  expect(own.search({ q: typed }).data.pageOfResults).toHaveLength(1)
  const level = { levelId: 1, uuid: 'level', name: 'Village', required: false, addressField: 'CITY_VILLAGE' }
  own.insertAddressHierarchy({ addressHierarchyEntryId: 1, uuid: 'place', name, addressHierarchyLevel: level })
  // The place must be found under `cityVillage` though its level says `CITY_VILLAGE`, and its name
  // must come back as it was given, not folded.
  expect(own.searchAddress({ addressField: 'cityVillage', searchString: typed }).data).toMatchObject([{ name }])
})
