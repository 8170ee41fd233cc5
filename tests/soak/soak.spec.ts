import { expect, test } from '@playwright/test'
import { anEncounter, aPatient } from '../../app/common/records/testRecords'
import { CALL } from './callHeader'
import { checkArrivals, compare } from './comparison'
import { factsOfEncounter, noteOf, subjectOf } from './facts'
import { prepareSoak } from './soak'

const prescription = (change: number, fields = {}) => ({
  drugNonCoded: 'Tea',
  commentToFulfiller: noteOf(change),
  ...fields,
})
const encounterWith = (...drugOrders: readonly ReturnType<typeof prescription>[]) =>
  anEncounter({ patientUuid: 'asha', drugOrders })

test('the comparison finds what is missing, stale, not taken back or there twice', () => {
  const revised = [
    prescription(1, { uuid: 'first' }),
    prescription(2, { action: 'REVISE', previousOrderUuid: 'first' }),
  ]
  const cases = [
    { saved: 2, found: revised, harms: [] },
    { saved: undefined, found: [prescription(1, { dateStopped: '2026-12-26' })], harms: [] },
    { saved: 2, found: [], harms: ['lost'] },
    { saved: 2, found: [prescription(1)], harms: ['lost'] },
    { saved: undefined, found: [prescription(1)], harms: ['lost'] },
    { saved: 2, found: [prescription(2), prescription(2)], harms: ['doubled'] },
  ]
  for (const { saved, found, harms } of cases) {
    const recorded = new Map(saved ? [[subjectOf('asha', 'drug', 'Tea'), saved]] : [])
    expect(compare(recorded, factsOfEncounter(encounterWith(...found)), 'the server').map(({ harm }) => harm)).toEqual(
      harms,
    )
  }
})

test('the check of arrivals finds older states and second copies among the posts that the server took', () => {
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
  const cases = [
    { posts: [prescribing('a', 1), prescribing('b', 2), naming('c', 1), naming('d', 1)], harms: [] },
    { posts: [prescribing('a', 2), prescribing('b', 2, 400), prescribing('c', 1, 409)], harms: [] },
    { posts: [prescribing('a', 1), prescribing('a', 1)], harms: [] },
    { posts: [prescribing('a', 1), prescribing('b', 1)], harms: ['doubled'] },
    { posts: [prescribing('a', 2), prescribing('b', 1)], harms: ['out of order'] },
    { posts: [naming('a', 2), naming('b', 1)], harms: ['out of order'] },
  ]
  for (const { posts, harms } of cases) expect(checkArrivals(posts).map(({ harm }) => harm)).toEqual(harms)
})

test('a device that is killed again and again over a bad network loses and doubles nothing', async () => {
  test.setTimeout(600_000)
  const soak = await prepareSoak()
  const rounds = await Promise.all([12, 14].map(soak.play))
  await soak.close()
  for (const { findings, failure, work } of rounds) {
    expect({ findings, failure }).toEqual({ findings: [], failure: undefined })
    expect(Math.min(...Object.values(work))).toBeGreaterThan(0)
  }
})
