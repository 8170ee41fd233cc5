/*
 * Checks on each platform that a failure is kept as a row in the store and announced by an event
 * in the queue. The rows are read from the device's store directly, the events through the page's
 * queue.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { aDevice, DATABASE, type DevicePage, platforms, type TestDevice } from '../../../../tests/device/testDevice'

const exception = {
  timestamp: new Date('2026-12-26T10:00:00Z'),
  browser: 'Tablet',
  errorUrl: 'http://clinic.test/home/#/dashboard',
  errorMessage: 'TypeError: dose is undefined',
  stackTrace: ['at prescribe'],
  cause: '',
}

describe.each(platforms)('the error log on %s', platform => {
  let device: TestDevice
  let page: DevicePage

  beforeEach(async () => {
    device = await aDevice({ platform })
    page = device.openPage()
  })

  it('keeps an exception and a refused request, each with an event, and a repetition not at all', async () => {
    const { loggingService, eventQueue } = page
    await loggingService.log(exception)
    await loggingService.logSyncError('/encounter', 500, { error: 'Down' }, { encounterUuid: 'e1' })
    // The same failure again: neither a row nor an event may be added.
    await loggingService.logSyncError('/encounter', 500, { error: 'Down' }, { encounterUuid: 'e1' })
    const rows = await device.store.getAllLogs()
    // Rows are found by their address, so the test does not depend on their order.
    const [first, second] = [exception.errorUrl, '/encounter'].map(url =>
      rows.find(row => row.failedRequestUrl === url),
    )
    expect([rows.length, first, second]).toMatchObject([
      2,
      { responseStatus: null, stackTrace: JSON.stringify(exception) },
      { responseStatus: 500, stackTrace: { error: 'Down' }, requestPayload: { encounterUuid: 'e1' } },
    ])
    // The count is taken first, because consuming may change it.
    expect([await eventQueue.getCount(), await eventQueue.consumeFromEventQueue()]).toMatchObject([
      2,
      { data: { type: 'Error', uuid: first?.uuid, dbName: DATABASE } },
    ])
  })

  it('keeps the row when the queue is out of order', async () => {
    // The queue fails without ever calling the write it was given, so the row exists only because
    // the service writes it afterwards.
    vi.spyOn(page.eventQueue, 'saveAndQueue').mockRejectedValue(new Error('The queue cannot be opened'))
    await page.loggingService.log(exception)
    expect(await device.store.getAllLogs()).toMatchObject([{ failedRequestUrl: exception.errorUrl }])
  })
})
