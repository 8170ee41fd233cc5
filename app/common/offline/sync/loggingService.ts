import type { Uuids } from '../../page/browser/uuids'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { PushQueue } from '../queue/pushEvent'
import { type StoreChoice, storeOf } from '../store/storeOf'

/** What is known of an exception that no code caught. */
export interface ErrorDetails {
  readonly timestamp: Date
  readonly browser: string
  readonly errorUrl: string
  readonly errorMessage: string
  readonly stackTrace: readonly string[]
  readonly cause: string
}

type LogRow = [failedRequest: string, responseStatus: number | null, stackTrace: unknown, requestPayload?: unknown]

interface Services extends StoreChoice {
  readonly eventQueue: Pick<PushQueue, 'saveAndQueue'>
  readonly uuids: Uuids
  readonly offlineLoggingService: { log(uuid: string, ...row: LogRow): Promise<unknown> }
}

/** Keeps failures on the device until the server has them. Never fails itself, but answers whether one is kept. */
export class LoggingService {
  constructor(private readonly services: Services) {}

  log(details: ErrorDetails): Promise<boolean> {
    return this.write(details.errorUrl, null, JSON.stringify(details))
  }

  logSyncError(
    failedRequest: string,
    responseStatus: number | null,
    answer: unknown,
    requestPayload?: unknown,
  ): Promise<boolean> {
    return this.write(failedRequest, responseStatus, answer, requestPayload)
  }

  private async write(...row: LogRow): Promise<boolean> {
    let isKept = false
    try {
      const { eventQueue, offlineLoggingService, uuids } = this.services
      const uuid = uuids.generateUuid()
      const dbName = storeOf(this.services).getCurrentDbName()
      if (!dbName) throw new Error('No patient database is open')
      let written: Promise<unknown> | undefined
      const writeOnce = () => {
        written ??= offlineLoggingService.log(uuid, ...row).then(() => {
          isKept = true
        })
        return written
      }
      // When the queue itself is what fails, the row can still be read on the device.
      await eventQueue.saveAndQueue({ type: 'Error', uuid, dbName }, writeOnce).finally(writeOnce)
    } catch (failure) {
      diagnosticLog('A failure could not be logged', failure)
    }
    return isKept
  }
}
