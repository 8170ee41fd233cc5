import { expect, it } from 'vitest'
import { usable } from '../common/appFramework/settings/usable'
import { homeFileKinds } from './fileKinds'

it('names a button of the launcher that would not appear', () => {
  const told: string[] = []
  const faults = { tell: (reason: string, place: string) => told.push(`${reason}, ${place}`) }
  const file = { desk: { extensionPointId: 'org.zanvik.home.dashbord', type: 'link', exclusiveOnlineModule: 'no' } }
  usable(file, homeFileKinds['extension.json'], 'home/extension.json', faults as never)
  expect(told).toEqual([
    'true or false is expected, home/extension.json: desk.exclusiveOnlineModule',
    'One of org.zanvik.home.dashboard is expected, home/extension.json: desk.extensionPointId',
  ])
})
