import type { Http } from '../../../page/http'
import type { MessagingService } from '../../../page/messages'
import type { Constants } from '../../../util/constants'
import type { OfflineService } from '../../offlineService'
import type { PushEvent, PushQueue, QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import type { StoreChoice } from '../../store/storeOf'
import type { EventLogService } from '../eventLogService'
import type { LoggingService } from '../loggingService'

/** What the sending of records uses. */
export interface PushServices extends StoreChoice {
  readonly constants: Constants
  readonly eventLogService: Pick<EventLogService, 'getDataForUrl'>
  readonly eventQueue: PushQueue
  readonly http: Pick<Http, 'post'>
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly messagingService: Pick<MessagingService, 'hideMessages'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
}

/** Sends the record that an event names, as it is stored now, and takes in what the server answers. Answers false when there is no such record. */
export type Send<E extends PushEvent> = (services: PushServices, item: QueueItem, event: E, database: Database | undefined) => Promise<boolean>

export const AS_JSON = { withCredentials: true, headers: { Accept: 'application/json', 'Content-Type': 'application/json' } }
