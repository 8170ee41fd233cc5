/*
 * Tests the soak's own judges on small made-up cases, then plays whole rounds and expects them to
 * find nothing. The first three tests feed compare, differingFields, checkArrivals and
 * checkRegistered with records whose harm is known, since a judge that overlooks harm would let
 * every round pass. A fourth makes a round stand still to see that it ends with a reason. The rest
 * go through expectNoHarm, which prepares a soak, plays its seeds side by side, closes it and only
 * then looks at the results.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from '@playwright/test'
import type { DrugOrderRecord } from '../../app/common/records/encounter'
import { anEncounter, aPatient } from '../../app/common/records/testRecords'
import { builtFolder } from '../buildFirst'
import { type Browser, WITHOUT_SCREENS } from './browser'
import { CALL } from './callHeader'
import { throughServices } from './clinician'
import { checkArrivals, checkRegistered, compare } from './comparison'
import { differingFields } from './differences'
import { factsOfEncounter, fullNoteOf, noteOf, subjectOf } from './facts'
import { partsOf } from './parts'
import { throughScreens } from './screens/way'
import { prepareSoak } from './soak'
import type { Way } from './way'

/**
 * The change number travels in the note; `fields` comes last, so a case can add to or replace what
 * stands here.
 */
const prescription = (change: number, fields = {}) => ({
  drugNonCoded: 'Tea',
  commentToFulfiller: noteOf(change),
  ...fields,
})
const encounterWith = (...drugOrders: readonly DrugOrderRecord[]) => anEncounter({ patientUuid: 'asha', drugOrders })

test('the comparison finds what is missing, stale, not taken back, there twice or meant for somebody else', () => {
  // The second order replaces the first by its uuid, so only change 2 holds and nothing is
  // doubled.
  const revised = [
    prescription(1, { uuid: 'first' }),
    prescription(2, { action: 'REVISE', previousOrderUuid: 'first' }),
  ]
  // An order with all its parts from change 2. The cases below swap in the parts of change 1 or
  // drop the dosing, and either must count as lost although the note still says 2.
  const full = { ...prescription(2), ...partsOf.drug(2), commentToFulfiller: fullNoteOf(2) }
  // `saved` is the last confirmed change, or undefined once it was taken back. The harms are
  // compared in order, so "wrong patient" has to come after the others.
  const cases = [
    { saved: 2, found: revised, harms: [] },
    { saved: undefined, found: [prescription(1, { dateStopped: '2026-12-26' })], harms: [] },
    { saved: 2, found: [], harms: ['lost'] },
    { saved: 2, found: [prescription(1)], harms: ['lost'] },
    { saved: undefined, found: [prescription(1)], harms: ['lost'] },
    { saved: 2, found: [prescription(2), prescription(2)], harms: ['doubled'] },
    { saved: 2, found: [{ drugNonCoded: 'Tea', dosingInstructions: { dose: 2 } }], harms: [] },
    { saved: 2, found: [{ drugNonCoded: 'Tea', dosingInstructions: { dose: 1 } }], harms: ['lost'] },
    { saved: 2, found: [full], harms: [] },
    { saved: 2, found: [{ ...full, ...partsOf.drug(1) }], harms: ['lost'] },
    { saved: 2, found: [{ ...full, dosingInstructions: null }], harms: ['lost'] },
    { saved: undefined, found: [prescription(3)], harms: ['lost', 'wrong patient'] },
    { saved: 2, found: [prescription(2), prescription(3)], harms: ['doubled', 'wrong patient'] },
  ]
  // Gives changes 1 and 2 to asha and 3 to bina. An order with change 3 in asha's encounter
  // therefore belongs to somebody else.
  const enteredFor = new Map(['asha', 'asha', 'bina'].map((patient, place) => [place + 1, patient]))
  for (const { saved, found, harms } of cases) {
    // Something taken back has no entry in the map at all, rather than an entry without a change.
    const recorded = new Map(saved ? [[subjectOf('asha', 'drug', 'Tea'), saved]] : [])
    const findings = compare(recorded, factsOfEncounter(encounterWith(...found)), 'the server', enteredFor)
    expect(findings.map(({ harm }) => harm)).toEqual(harms)
  }
})

test('the comparison of device and server finds each field that differs, and none that only a device keeps', () => {
  const patient = aPatient({ phone: '98', village: 'Rampur' })
  const order = { uuid: 'tea', drugNonCoded: 'Tea', dosingInstructions: { dose: 2 } }
  const encounter = encounterWith(order)
  const atServer = { patient, encounters: [encounter] }
  // Keeps patient and encounter the same, so that a difference can come only from the orders.
  const withDrugs = (...drugOrders: readonly DrugOrderRecord[]) => ({
    patient,
    encounters: [{ ...encounter, drugOrders }],
  })
  const moved = { ...patient, person: { ...patient.person, addresses: [{ cityVillage: 'Dhading' }] } }
  // The first two cases hold what may differ: a uuid of the device's own, a null where the server
  // has nothing, and a voided order. The last lacks both patient and encounter, which makes two
  // differences.
  const cases = [
    { onDevice: withDrugs({ ...order, localUuid: 'own', dateStopped: null }), count: 0 },
    { onDevice: withDrugs(order, { uuid: 'old', voided: true }), count: 0 },
    { onDevice: withDrugs({ ...order, dosingInstructions: { dose: 1 } }), count: 1 },
    { onDevice: withDrugs(), count: 1 },
    { onDevice: { ...atServer, patient: moved }, count: 1 },
    { onDevice: { patient: undefined, encounters: [] }, count: 2 },
  ]
  for (const { onDevice, count } of cases) expect(differingFields(onDevice, atServer)).toHaveLength(count)
})

test('the check of arrivals finds older states and second copies among the posts that the server took', () => {
  // The call header tells a repeated post from a new one: the same call with change 1 twice is
  // harmless, while calls a and b that both bring change 1 are a doubling.
  const post = (call: string, path: string, body: unknown, status = 200) => ({
    path,
    body,
    status,
    headers: { [CALL]: call },
  })
  const prescribing = (call: string, change: number, status?: number) =>
    post(call, '/zanvikencounter', encounterWith(prescription(change)), status)
  const naming = (call: string, change: number) =>
    post(call, '/patientprofile/', { patient: { ...aPatient({ middleName: noteOf(change) }), uuid: 'asha' } })
  // In the first case change 1 follows change 2 without harm, because it concerns the name and not
  // the drug. In the second, the posts answered with 400 and 409 were not taken, so neither the
  // repeated 2 nor the older 1 counts.
  const cases = [
    { posts: [prescribing('a', 1), prescribing('b', 2), naming('c', 1), naming('d', 1)], harms: [] },
    { posts: [prescribing('a', 2), prescribing('b', 2, 400), prescribing('c', 1, 409)], harms: [] },
    { posts: [prescribing('a', 1), prescribing('a', 1)], harms: [] },
    { posts: [prescribing('a', 1), prescribing('b', 1)], harms: ['doubled'] },
    { posts: [prescribing('a', 2), prescribing('b', 1)], harms: ['out of order'] },
    { posts: [naming('a', 2), naming('b', 1)], harms: ['out of order'] },
  ]
  for (const { posts, harms } of cases) expect(checkArrivals(posts).map(({ harm }) => harm)).toEqual(harms)
  // The same post is fine while its patient is among the given uuids, and a second copy when only
  // bina is.
  expect(checkRegistered([naming('a', 1)], new Set(['asha']))).toEqual([])
  expect(checkRegistered([naming('a', 1)], new Set(['bina']))).toMatchObject([{ harm: 'doubled' }])
})

test('a round that stands still ends, and tells where', async () => {
  // The page is opened first and then nothing more ever happens, so the failure has an address to
  // name. The other methods of a staff are never reached, hence the cast.
  const staff = {
    open: (browser: Browser) => browser.openPage(WITHOUT_SCREENS).then(() => new Promise<never>(() => {})),
  }
  // Twenty seconds without a word in the story end the round, instead of the usual seven minutes.
  const soak = await prepareSoak({ ...throughServices(false), staff: () => staff as never }, 20_000)
  const { failure, story = '' } = await soak.play(1)
  await soak.close()
  expect(String(failure)).toMatch(/stands at http.*\/services\/; see .*round-1\.png/)
  expect(readFileSync(story, 'utf8')).toContain('Life 0 begins')
})

async function expectNoHarm(way: Way, seeds: readonly number[]) {
  // Longer than the 420 seconds of silence that end a round, so that a standstill is normally told
  // by the round itself and not cut off by the test's limit.
  test.setTimeout(600_000)
  const soak = await prepareSoak(way)
  // Each round has its own profile and hospital, so they can run at once.
  const rounds = await Promise.all(seeds.map(soak.play))
  await soak.close()
  for (const { findings, failure, work } of rounds) {
    // Compared as one object, so that a failing test shows the findings and the failure together.
    expect({ findings, failure }).toEqual({ findings: [], failure: undefined })
    // Whether a kill falls into a save is chance.
    const { 'saves cut short': _, ...sure } = work
    // A round in which some kind of work never happened would prove nothing: one count of 0 makes
    // the minimum 0 and fails the test.
    expect(Math.min(...Object.values(sure))).toBeGreaterThan(0)
  }
}

for (const [device, isTablet, seeds] of [
  ['browser app', false, [12, 14]],
  ['tablet', true, [3]],
] as const)
  test(`a ${device} that is killed again and again over a bad network loses and doubles nothing`, () =>
    expectNoHarm(throughServices(isTablet), seeds))

// The narrower range must come after the spread to replace the way's own 4 to 12.
test('nor does it lose, double or misplace what its screens have confirmed', () =>
  // Short lives: the first at the desk, the others in the clinic.
  expectNoHarm({ ...throughScreens(builtFolder(), false), killedBetween: [3, 4] }, [5]))
