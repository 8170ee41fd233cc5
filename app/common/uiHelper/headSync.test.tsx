import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it } from 'vitest'
import { aDevice } from '../../../tests/device/testDevice'
import { SyncWatch } from '../offline/sync/job/syncWatch'
import { ServicesContext } from '../page/screen'
import { HeadSync } from './HeadSync'

afterEach(cleanup)

it('says when a synchronisation has failed, and when the server is out of reach', async () => {
  const device = await (await aDevice({ services: [{ syncWatch: SyncWatch }], hasTimers: true })).setUp()
  const page = device.openPage()
  render(
    <ServicesContext value={page}>
      <HeadSync>Sync</HeadSync>
    </ServicesContext>,
  )
  const { caution, error, info } = page.messagingService.messages
  const sync = async (result: 'succeeded' | 'offline' | 'failed') => {
    await userEvent.click(screen.getByText('Sync'))
    page.pageEvents.emit('schedulerStage', null)
    page.pageEvents.emit('syncEnded', { startedAt: '', result })
    expect(info, 'would read as a success').toEqual([])
    return [...caution, ...error].map(({ value }) => value)
  }
  expect(await sync('succeeded')).toEqual([])
  expect(await sync('offline')).toEqual(['SYNC_WITHOUT_SERVER_KEY'])
  expect(await sync('failed')).toEqual(['SYNC_WITHOUT_SERVER_KEY', 'SYNC_INCOMPLETE_KEY'])
  page.schedulerService.stopSync()
})
