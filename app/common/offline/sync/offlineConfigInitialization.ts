import { hasFieldsLike } from '../../page/http/answers'
import { type Http, HttpFailure, NO_ANSWER, WRONG_ANSWER } from '../../page/http/http'
import type { PageEvents } from '../../page/pageEvents'
import type { ConfigRow } from '../../records/metadata'
import type { SyncResult } from '../../records/sync'
import { BEGINS_AS_RECORD, BrokenFile, recordIn } from '../../util/brokenFile'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { OfflineService } from '../offlineService'
import type { DbNameService } from '../store/dbNameService'
import { type StoreChoice, storeOf } from '../store/storeOf'
import { askForChanged, logErrorAnswer } from './download'
import { DEFAULT_INTERVAL, SHORTEST_INTERVAL } from './intervals'
import type { LoggingService } from './loggingService'
import { resultOf, worstOf } from './syncOutcome'
import { type FileServices, usableFiles } from './usableFiles'

export const SCREEN_MODULES = ['home', 'registration', 'clinical']
export const DATABASE_RULE = 'dbNameCondition'
const SETTINGS = 'offline-config.json'
const FILE_NAME = /\.\w+$/

interface DownloadServices extends StoreChoice, FileServices {
  readonly constants: Pick<Constants, 'baseUrl'>
  readonly http: Pick<Http, 'get'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
}

interface Services extends DownloadServices {
  readonly dbNameService: Pick<DbNameService, 'checkRule'>
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly pageEvents: PageEvents
}

/**
 * Downloads the configuration files of every screen module, as far as they have changed. Fails only without a
 * connection. Answers how it went: a success when the device now has what the server publishes, not after a fault of either.
 */
export const offlineConfigInitialization = (services: Services) => async (): Promise<SyncResult> => {
  const severalLocations = services.offlineService.getItem('allowMultipleLoginLocation')
  let result: SyncResult = 'succeeded'
  for (const module of severalLocations ? [...SCREEN_MODULES, DATABASE_RULE] : SCREEN_MODULES) {
    try {
      // No page would open with a broken rule, also where the mended one cannot be fetched for days.
      await downloadConfiguration(
        services,
        module,
        files => module === DATABASE_RULE && services.dbNameService.checkRule(files),
      )
    } catch (failure) {
      await passOver(services, module, failure)
      const isCurrent = failure instanceof BrokenFile || (failure instanceof HttpFailure && failure.status < 500)
      if (!isCurrent) result = worstOf(result, resultOf(failure))
    }
  }
  return result
}

/**
 * Stores what the server has for a module, if it differs from what is stored.
 * @param check Fails for files that must not take the place of the stored ones.
 */
export async function downloadConfiguration(
  services: DownloadServices,
  module: string,
  check?: (files: ConfigRow['value']) => unknown,
): Promise<void> {
  const store = storeOf(services)
  const stored = await store.getConfig(module)
  const answer = await askForChanged<ConfigRow['value']>(
    services.http,
    `${services.constants.baseUrl}${module}/${module}.json`,
    stored?.etag,
    { accepts: hasFieldsLike(FILE_NAME) },
  )
  if (stored) await check?.(answer.data)
  // A server that is just being set up publishes such a bundle, and no page would open until it can be reached again.
  if (stored && isEmpty(answer.data) && !isEmpty(stored.value))
    throw new BrokenFile(new Error('There are no files'), `${module}/${module}.json`)
  const files = stored ? await usableFiles(services, module, answer.data, stored.value) : answer.data
  await store.insertConfig(module, files, answer.header('ETag'))
  if (module === 'home') services.offlineService.setItem('schedulerInterval', intervalOf(files))
}

const isEmpty = (files: ConfigRow['value']) => Object.keys(files).length === 0

function intervalOf(files: ConfigRow['value']): number {
  const settings = recordIn<{ readonly schedulerInterval?: number }>(files[SETTINGS] ?? {}, `home/${SETTINGS}`)
  const interval = Number(settings.schedulerInterval)
  return interval >= SHORTEST_INTERVAL ? interval : DEFAULT_INTERVAL
}

/** What is stored of a module stays when the server has nothing newer to give. */
async function passOver(services: Services, module: string, failure: unknown): Promise<void> {
  if (failure instanceof BrokenFile) return services.messagingService.showMessage('error', String(failure))
  if (!(failure instanceof HttpFailure))
    return diagnosticLog(`The configuration of ${module} could not be stored`, failure)
  if (failure.status === NO_ANSWER) {
    services.pageEvents.emit('schedulerStage', null, true)
    throw failure
  }
  if (failure.status === WRONG_ANSWER && typeof failure.data === 'string' && BEGINS_AS_RECORD.test(failure.data))
    services.messagingService.showMessage('error', String(new BrokenFile('It is no JSON', `${module}/${module}.json`)))
  await logErrorAnswer(services.loggingService, failure)
}
