/*
 * Runs openRecords on whole test devices, where pages opened one after another share what the
 * device has stored. One test follows a database name without a first download to the scheduler
 * page, the other a login that was left half way.
 */
import { expect, it, vi } from 'vitest'
import { aDevice, platforms } from '../../../tests/device/testDevice'
import { openRecords } from './openRecords'
import { storeOf } from './store/storeOf'

it.each(platforms)('on %s a rule that names a new database leads to its first synchronisation', async platform => {
  const device = await (await aDevice({ platform })).setUp('nurse')
  const before = device.openPage()
  before.offlineService.setItem('allowMultipleLoginLocation', true)
  // The rule joins location and user into a name for which no download has been recorded.
  const rule = 'Zanvik.Common.Offline.dbNameCondition.get = (user, location) => location + " " + user'
  await device.store.insertConfig('dbNameCondition', { 'dbNameCondition.js': rule }, null)
  const page = device.openPage()
  // Not awaited, because the promise never settles once the page is sent elsewhere.
  void openRecords(page)
  await vi.waitFor(() => expect(page.navigation.moves).toEqual(['../offline/index.html#/scheduler']))

  // The setup page downloads, here also the hospital's own rule, and the next page opens as ever.
  await device.setUp('nurse')
  const next = device.openPage()
  await openRecords(next)
  expect([next.navigation.moves, next.offlineService.getItem('currentDbName')]).toEqual([[], 'OPD_db'])
})

it('whoever goes back from a login that is under way sees the records of the own location, not those of the last user', async () => {
  const device = await aDevice()
  const doctor = await device.logIn('doctor', undefined, { uuid: 'opd', display: 'OPD' })
  doctor.offlineService.setItem('allowMultipleLoginLocation', true)
  await doctor.offlineConfigInitialization()
  // Recorded by hand, so that the nurse's database counts as downloaded and the page is not sent
  // to the scheduler.
  doctor.offlineService.setItem('initialSyncStatus', { 'Ward 7_db': { 'ward-7': 'complete' } })
  await device.openPage().sessionService.loginUser('nurse', 'Nurse123', { uuid: 'ward-7', display: 'Ward 7' })

  // The first page has to finish the login before it opens a database; the second must come to the
  // same user and database after that.
  for (const page of [device.openPage(), device.openPage()]) {
    await openRecords(page)
    const { username } = await page.sessionService.loadCredentials()
    expect([username, storeOf(page).getCurrentDbName(), page.navigation.moves]).toEqual(['nurse', 'Ward 7_db', []])
  }
})
