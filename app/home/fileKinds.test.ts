import { asValue } from 'awilix'
import { expect, it, vi } from 'vitest'
import { aDevice } from '../../tests/device/testDevice'
import { launcherInitialization } from './dashboard/launcherInitialization'
import { homeFileKinds } from './fileKinds'
import type { HomeServices } from './homeServices'

it.each([
  ['often', 'A whole number from 1000 to 2147483647 is expected, in home/offline-config.json: schedulerInterval'],
  [1, 'A whole number from 1000 to 2147483647 is expected, in home/offline-config.json: schedulerInterval'],
  [300_000, undefined],
])('names what keeps a button from the launcher, and an interval of %s', async (schedulerInterval, fault) => {
  const device = await (await aDevice()).setUp('doctor')
  const desk = { extensionPointId: 'org.zanvik.home.dashbord', type: 'link', exclusiveOnlineModule: 'no' }
  const files = {
    'extension.json': { desk, clinic: { type: 'link', url: '../clinical/index.html' } },
    'offline-config.json': { schedulerInterval },
  }
  await device.store.insertConfig('home', files, null)
  const page = device.openPage({ fileKinds: asValue(homeFileKinds) }) as unknown as HomeServices
  const read = vi.spyOn(page.offlineDbService, 'getConfig')
  await launcherInitialization(page)
  expect(read).toHaveBeenCalledTimes(1)
  const told = [
    'true or false is expected, in home/extension.json: desk.exclusiveOnlineModule',
    'One of org.zanvik.home.dashboard is expected, in home/extension.json: desk.extensionPointId',
    fault,
    'There is no extension point "", in home/extension.json: clinic.extensionPointId',
  ]
  expect(page.messagingService.messages.error.map(({ value }) => value)).toEqual(
    told.flatMap(text => (text ? [`Incorrect Configuration:  ${text}`] : [])),
  )
})
