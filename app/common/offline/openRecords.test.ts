import { expect, it, vi } from 'vitest'
import { aDevice, platforms } from '../../../tests/device/testDevice'
import { openRecords } from './openRecords'

it.each(platforms)('on %s a rule that names a new database leads to its first synchronisation', async platform => {
  const device = await (await aDevice({ platform })).setUp('nurse')
  const before = device.openPage()
  before.offlineService.setItem('allowMultipleLoginLocation', true)
  const rule = 'Zanvik.Common.Offline.dbNameCondition.get = (user, location) => location + " " + user'
  await device.store.insertConfig('dbNameCondition', { 'dbNameCondition.js': rule }, null)
  const page = device.openPage()
  void openRecords(page)
  await vi.waitFor(() => expect(page.navigation.moves).toEqual(['../offline/index.html#/scheduler']))

  // The setup page downloads, here also the hospital's own rule, and the next page opens as ever.
  await device.setUp('nurse')
  const next = device.openPage()
  await openRecords(next)
  expect([next.navigation.moves, next.offlineService.getItem('currentDbName')]).toEqual([[], 'OPD_db'])
})
