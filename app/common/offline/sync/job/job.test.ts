/*
 * Drives whole synchronisation jobs on a test device against a server whose replies each test sets
 * through `answers`. Every test gets a new device and page, and `stages` collects what the page
 * broadcasts while a run goes on. Time has two sources here: the interval timers are faked and
 * moved by hand, while the device's clock stands at a set moment. A test therefore starts a job,
 * moves the timers with afterTime and compares the outcome of the run that ends.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { NearServer } from '../../../../../sandbox/server/adapter'
import { nativeObjects } from '../../../../../sandbox/tablet/nativeObjects'
import { aDevice, asValues, DATABASE, type DevicePage, type TestDevice } from '../../../../../tests/device/testDevice'
import { withOwnKeys } from '../../../../../tests/device/withOwnKeys'
import type { SyncOutcome } from '../../../records/sync'
import { memoryDatabases } from '../../store/core/memoryDatabases'
import { noRoomLeft } from '../../store/core/storeFailure'
import { storeOf } from '../../store/storeOf'
import { readLastSyncTime, readSyncOutcome, synchronise } from '../syncOutcome'
import { MultiStageWorker } from './multiStageWorker'

let answers: (path: string) => { readonly status: number; readonly body?: string } | undefined
let device: TestDevice
let page: DevicePage
let stages: string[]

/** A server that has nothing new, unless a test says otherwise. */
beforeEach(async () => {
  answers = () => undefined
  const fetch: NearServer['app']['fetch'] = (request, { incoming }) => {
    // Unless a test answers, a POST is accepted and any other request hears that nothing has
    // changed. The body stays null then, as a Response with status 304 may not have one.
    const { status, body = null } = answers(new URL(request.url).pathname) ?? {
      status: request.method === 'POST' ? 200 : 304,
    }
    // A negative status plays a lost connection: the socket closes before an answer goes out.
    // Response refuses a status below 200, hence the 200 that nobody receives.
    if (status < 0) incoming.socket.destroy()
    return new Response(body, { status: status < 0 ? 200 : status })
  }
  device = await aDevice({ network: { fetch }, time: new Date('2026-12-26T10:00:00Z'), hasTimers: true })
  page = device.openPage()
  // An empty list lets a run succeed, whereas null makes it fail.
  page.offlineService.setItem('eventLogCategories', [])
  stages = []
  page.pageEvents.on('schedulerStage', (stage, restart) => stages.push(`${stage}${restart ? ' restart' : ''}`))
  // setTimeout stays real, because the helpers below use it to let pending work go on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
})
afterEach(() => vi.useRealTimers())

const nextEnd = () => new Promise<SyncOutcome>(resolve => page.pageEvents.on('syncEnded', resolve))
const afterTime = async (milliseconds: number) => {
  // Gives work that is already due a real turn of the event loop before the faked timers move.
  await new Promise(resolve => setTimeout(resolve))
  // Listens before the timers move, so that the end of the run cannot be missed.
  const end = nextEnd()
  vi.advanceTimersByTime(milliseconds)
  return end
}
const running = () => page.schedulerService.jobs.filter(job => job.isRunning).length

it('runs the periodic job after each interval, and the one of the button once', async () => {
  page.schedulerService.sync()
  // One millisecond short of the default interval of 900,000.
  vi.advanceTimersByTime(899_999)
  expect(stages).toEqual([])
  expect(await afterTime(1)).toMatchObject({ result: 'succeeded' })
  expect(stages).toEqual(['STAGE 0', 'STAGE 1', 'STAGE 2', 'null'])
  expect(readLastSyncTime(page)).toBe('2026-12-26T10:00:00.000Z')

  // The interval is read when a job is made, so this one reaches only the periodic job started
  // further down. In between, the button's job gives up its timer at its single run, which leaves
  // none running.
  page.offlineService.setItem('schedulerInterval', 60_000)
  page.schedulerService.stopSync()
  page.schedulerService.sync(page.constants.syncButtonConfiguration)
  await afterTime(1000)
  expect(running()).toBe(0)
  page.schedulerService.sync()
  stages = []
  await afterTime(60_000)
  expect([running(), stages.at(-1)]).toEqual([1, 'null'])
})

it('does not run without a pause where the hospital lets a month pass between two runs', async () => {
  // Thirty days are 2,592,000,000 milliseconds, more than the 2,147,483,647 a timer can hold.
  // Passed on as it is, the delay would make the timer fire again and again at once.
  page.offlineService.setItem('schedulerInterval', 30 * 24 * 60 * 60 * 1000)
  page.schedulerService.sync()
  vi.advanceTimersByTime(60_000)
  await new Promise(resolve => setTimeout(resolve))
  expect(stages).toEqual([])
})

// The device's clock stands at 10:00. A run that ended at 09:55 has used 300,000 of the 900,000
// milliseconds, so 600,000 are left. In the other rows nothing is left, and the 10,000 that a new
// page gets for settling apply.
it.each([
  ['ended five minutes ago', { endedAt: '2026-12-26T09:55:00Z' }, 600_000],
  ['ended yesterday', { endedAt: '2026-12-25T10:00:00Z' }, 10_000],
  ['was cut short by a change of page', { startedAt: '2026-12-26T09:59:00Z' }, 10_000],
  ['ended under a clock that ran ahead', { endedAt: '2027-12-26T10:00:00Z' }, 10_000],
])('keeps the interval across pages: after a run that %s', async (_, outcome, wait) => {
  page.offlineService.setItem('syncOutcome', outcome)
  page.offlineService.setItem('syncOutcomeDbName', DATABASE)
  page.syncWatch.keepSynchronised()
  // The first round checks the wait after loading, the second that the job has changed over to its
  // whole interval.
  for (const time of [wait, 900_000]) {
    stages = []
    vi.advanceTimersByTime(time - 1)
    await new Promise(resolve => setTimeout(resolve))
    expect(stages).toEqual([])
    expect(await afterTime(1)).toMatchObject({ result: 'succeeded' })
  }
})

it('waits a whole interval after an overdue run that found no server', async () => {
  answers = () => ({ status: -1 })
  page.syncWatch.keepSynchronised()
  expect(await afterTime(10_000)).toMatchObject({ result: 'offline' })
  stages = []
  device.openPage().syncWatch.keepSynchronised()
  // `stages` hears the first page only. A run of the second page would show in what is written to
  // storage.
  const outcomesNoted = vi.spyOn(Storage.prototype, 'setItem')
  vi.advanceTimersByTime(899_999)
  await new Promise(resolve => setTimeout(resolve))
  expect([stages, outcomesNoted.mock.calls]).toEqual([[], []])
})

it('counts for the patient database of its page, and not for the one that a login in another window has opened', async () => {
  page.schedulerService.sync(page.constants.syncButtonConfiguration)
  // The name changes while the first page is open and its run still waits; the page opened next
  // belongs to the new database.
  page.offlineService.setItem('currentDbName', 'Ward_db')
  const other = device.openPage()
  await afterTime(1000)
  expect([readLastSyncTime(other), readSyncOutcome(other)]).toEqual([null, null])
  other.schedulerService.sync(page.constants.syncButtonConfiguration)
  // A later time tells the run of the second page from that of the first.
  device.time = new Date('2027-01-02T10:00:00Z')
  const end = new Promise(resolve => other.pageEvents.on('syncEnded', resolve))
  vi.advanceTimersByTime(1000)
  await end
  expect([other, page].map(readLastSyncTime)).toEqual(['2027-01-02T10:00:00.000Z', '2026-12-26T10:00:00.000Z'])
})

it('does not begin a run while the last one goes on', async () => {
  page.schedulerService.sync({ delay: 1000, repeat: 0 })
  const end = nextEnd()
  // All three ticks fire within this one call, before the first run can get any further. The
  // second and third join that run, so the stages are heard once.
  vi.advanceTimersByTime(3000)
  await end
  expect(stages).toEqual(['STAGE 0', 'STAGE 1', 'STAGE 2', 'null'])
})

it('lets the run of the button wait for the periodic one, so that each is told from its beginning to its end', async () => {
  page.schedulerService.sync({ delay: 1000, repeat: 0 })
  page.schedulerService.sync(page.constants.syncButtonConfiguration)
  await afterTime(1000)
  // Both jobs are due at the same moment, but each has its own worker and its own run. The second
  // end is still to come when the first has been heard.
  await nextEnd()
  expect(stages).toEqual(['STAGE 0', 'STAGE 1', 'STAGE 2', 'null', 'STAGE 0', 'STAGE 1', 'STAGE 2', 'null'])
})

it('does not count a run as a success that was paused on its way', async () => {
  page.schedulerService.sync()
  // The pause comes while STAGE 1 begins. That stage is finished, STAGE 2 is left out, and the run
  // counts as failed though no stage did.
  page.pageEvents.on('schedulerStage', stage => stage === 'STAGE 1' && page.schedulerService.jobs[0]?.pause())
  expect(await afterTime(900_000)).toMatchObject({ result: 'failed' })
  expect([stages, running(), readLastSyncTime(page)]).toEqual([['STAGE 0', 'STAGE 1', 'null'], 0, null])
})

it('keeps one periodic job when listeners start it anew during the broadcast', async () => {
  page.pageEvents.on('schedulerStage', (_, restart) => {
    if (!restart) return
    // Stopping all jobs before starting one leaves a single timer, however many listeners do the
    // same.
    page.schedulerService.stopSync()
    page.schedulerService.sync()
  })
  answers = () => ({ status: -1 })
  page.schedulerService.sync()
  page.schedulerService.sync(page.constants.syncButtonConfiguration)
  expect(await afterTime(1000)).toMatchObject({ result: 'offline' })
  // Without an answer STAGE 0 pauses the worker, so the later stages are not heard. The first null
  // asks for a new job, the second tells of the end of the run.
  expect([running(), stages]).toEqual([1, ['STAGE 0', 'null restart', 'null']])
  expect(readLastSyncTime(page)).toBeNull()

  answers = () => undefined
  stages = []
  expect(await afterTime(900_000)).toMatchObject({ result: 'succeeded' })
  expect(stages[0]).toBe('STAGE 0')
})

// The last column is a part of the paths that are answered with 500; no request is meant to match
// 'nothing'.
it.each<[string, unknown, string]>([
  ['refused reference data', [], 'idgen'],
  ['a configuration that the server fails over', [], 'clinical.json'],
  ['no categories', null, 'nothing'],
  ['a category without a marker', ['forms'], 'nothing'],
  ['a failed request for the new categories', ['transactionalData'], '/category'],
])('ends a run as failed after %s, and goes on with the next', async (_, categories, refused) => {
  page.offlineService.setItem('eventLogCategories', categories)
  answers = path => (path.includes(refused) ? { status: 500 } : undefined)
  page.schedulerService.sync({ delay: 1000, repeat: 2 })
  expect(await afterTime(1000)).toMatchObject({ result: 'failed' })
  expect([stages.at(-1), readLastSyncTime(page)]).toEqual(['null', null])

  page.offlineService.setItem('eventLogCategories', [])
  // A version file that fails with a status does not hold a run up; only a missing connection
  // does.
  answers = path => (path.includes('offlineMetadata') ? { status: 500 } : undefined)
  expect(await afterTime(1000)).toMatchObject({ result: 'succeeded' })
})

it('says of a run that the device had no room left for what has come', async () => {
  vi.spyOn(storeOf(page), 'insertConfig').mockRejectedValue(noRoomLeft())
  // A file has to arrive, for with 304 there would be nothing to store and the full device would
  // go unnoticed.
  answers = path => (path.endsWith('home.json') ? { status: 200, body: '{}' } : undefined)
  page.schedulerService.sync(page.constants.syncButtonConfiguration)
  expect(await afterTime(1000)).toMatchObject({ result: 'full' })
})

it('runs nothing in the online client', () => {
  Object.assign(page.offlineService, { isChromeApp: () => false })
  page.schedulerService.sync()
  expect(page.schedulerService.jobs).toEqual([])
})

describe('an update', () => {
  const versions = (compatibleVersions: number[]) => {
    answers = path =>
      path === '/offlineMetadata.json'
        ? { status: 200, body: JSON.stringify({ latestChromeAppUrl: 'https://a.test', compatibleVersions }) }
        : undefined
  }

  // The installed version is 0.89. The first list still contains it, the second has only newer
  // ones, and the third ends below it at 0.88.
  it.each([
    [[0.89, 0.9], true, false],
    [[0.9, 0.91], true, true],
    [[0.87, 0.88], false, false],
    [[], false, false],
  ])('to one of %j: available %s, compulsory %s', async (compatible, isAvailable, isForced) => {
    versions(compatible)
    expect(await page.appUpdateService.getUpdateInfo()).toMatchObject({
      forcedUpdateRequired: isForced,
      latestChromeAppUrl: 'https://a.test',
    })
    expect(page.appUpdateService.isUpdateAvailable()).toBe(isAvailable)
    // A 304 leaves the kept versions in force, and the 404 after it removes them.
    answers = () => ({ status: 304 })
    expect(await page.appUpdateService.getUpdateInfo()).toMatchObject({ forcedUpdateRequired: isForced })
    answers = () => ({ status: 404 })
    expect([await page.appUpdateService.getUpdateInfo(), page.appUpdateService.isUpdateAvailable()]).toEqual([
      {},
      false,
    ])
  })

  it('that is compulsory is offered and ends the run', async () => {
    versions([0.9])
    const offered = vi.fn()
    page.pageEvents.on('updateOffered', offered)
    page.schedulerService.sync()
    expect(await afterTime(900_000)).toMatchObject({ result: 'failed' })
    expect([stages, offered.mock.calls.length]).toEqual([['STAGE 0', 'null restart', 'null'], 1])
  })
})

it('takes a paused run up at the stage where it stopped', async () => {
  const log: string[] = []
  const worker = new MultiStageWorker()
  worker.addStage({ execute: async () => log.push('first') })
  worker.addStage({
    execute: async () => {
      log.push('second')
      // The log has two entries in the first run, which pauses it before the third stage. The
      // second run begins with this stage again, finds three entries and goes on to the end.
      if (log.length < 3) worker.pause()
    },
  })
  worker.addStage({ execute: async () => log.push('third') })
  expect([await worker.execute(), await worker.execute(), log]).toEqual([
    false,
    true,
    ['first', 'second', 'second', 'third'],
  ])
})

it('keeps the interval across pages on a tablet whose shell names databases in its own way', async () => {
  const shell = withOwnKeys(nativeObjects(await memoryDatabases()))
  const time = new Date('2026-12-26T10:00:00Z')
  device = await aDevice({ platform: 'android', services: [asValues(shell)], time })
  const run = device.openPage()
  run.offlineService.setItem('eventLogCategories', [])
  storeOf(run).init(await storeOf(run).initSchema(DATABASE))
  // A run without stages is enough here, as synchronise itself notes the outcome that the next
  // page reads.
  await synchronise(run, async () => 'succeeded')
  const next = device.openPage()
  expect([run, next].map(readLastSyncTime)).toEqual([time.toISOString(), time.toISOString()])
  expect(readSyncOutcome(next)).toMatchObject({ result: 'succeeded' })
})
