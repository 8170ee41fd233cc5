import { failureStatus, NO_ANSWER } from '../../../page/http/http'
import type { SchedulerStage, SyncResult } from '../../../records/sync'
import { shareCall } from '../../../util/calls/shareCall'
import { diagnosticLog } from '../../../util/diagnosticLog'
import { resultOf, type SynchronisationServices, synchronise, worstOf } from '../syncOutcome'
import type { AppUpdateService } from './appUpdateService'
import { MultiStageWorker } from './multiStageWorker'
import type { scheduledJob } from './scheduledJob'
import { periodic, type SyncConfiguration } from './syncConfiguration'

interface Services extends SynchronisationServices {
  readonly appUpdateService: Pick<AppUpdateService, 'getUpdateInfo'>
  readonly offlinePull: (isInitial?: boolean) => Promise<void>
  readonly offlinePush: () => Promise<SyncResult>
  readonly scheduledJob: ReturnType<typeof scheduledJob>
}

/** Starts a job that looks for a compulsory update, sends what waits and then brings the device up to date. */
export const scheduledSync = (services: Services) => (configuration?: SyncConfiguration) => {
  const worker = new MultiStageWorker()
  let results: SyncResult[] = []
  const addStage = (name: SchedulerStage, work: () => Promise<SyncResult>) =>
    worker.addStage({
      execute: async () => {
        services.offlineService.setSchedulerStatus(name)
        try {
          results.push(await work())
        } catch (failure) {
          diagnosticLog(`${name} of the synchronisation failed`, failure)
          results.push(resultOf(failure))
        }
      },
    })
  addStage('STAGE 0', () => checkForUpdate(services, worker))
  addStage('STAGE 1', () => services.offlinePush())
  addStage('STAGE 2', async () => {
    await services.offlinePull()
    return 'succeeded'
  })

  const run = async () => {
    results = []
    const isWhole = await worker.execute()
    const result = worstOf(...results)
    // A run that was paused from outside has left stages undone.
    return result === 'succeeded' && !isWhole ? 'failed' : result
  }
  // A run that takes longer than the interval is not overtaken by the next.
  const execute = shareCall(() => synchronise(services, run))
  const { delay, repeat, firstAfter } = configuration ?? periodic(services)
  const job = services.scheduledJob.create({
    worker: { execute, pause: () => worker.pause() },
    interval: delay,
    firstAfter,
    count: repeat,
  })
  job.start()
  return job
}

/** Without a connection, or with an app that the server no longer understands, the other stages have to wait. */
async function checkForUpdate(
  { appUpdateService, pageEvents }: Services,
  worker: MultiStageWorker,
): Promise<SyncResult> {
  const stop = () => {
    worker.pause()
    pageEvents.emit('schedulerStage', null, true)
  }
  try {
    const update = await appUpdateService.getUpdateInfo()
    if (!update?.forcedUpdateRequired) return 'succeeded'
    stop()
    pageEvents.emit('updateOffered', update)
    return 'failed'
  } catch (failure) {
    if (failureStatus(failure) !== NO_ANSWER) return 'succeeded'
    stop()
    return 'offline'
  }
}
