import type { Http } from '../../../page/http/http'
import type { MessagingService } from '../../../page/messages/messages'
import type { PageEvents } from '../../../page/pageEvents'
import type { Scripts } from '../../../page/scripts/scripts'
import type { Constants } from '../../../util/constants/constants'
import type { Clock } from '../../../util/dates/clock'
import type { OfflineService } from '../../offlineService'
import type { PushQueue } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import type { StoreChoice } from '../../store/storeOf'
import type { EventLogService } from '../eventLogService'
import type { LoggingService } from '../loggingService'
import type { InitSyncInfo } from './initSyncInfo'
import type { KnownTypes } from './preparePatient'
import type { UnreadObjects } from './unreadObjects'

/** What the parts of the download of records use. */
export interface PullServices extends StoreChoice {
  readonly clock: Clock
  readonly constants: Constants
  readonly eventLogService: EventLogService
  readonly eventQueue: Pick<PushQueue, 'betweenSaves' | 'pushAlone' | 'unsentAmong'>
  readonly http: Pick<Http, 'get'>
  readonly initSyncInfo: InitSyncInfo
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly scripts: Pick<Scripts, 'load' | 'ready'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
  readonly pageEvents: PageEvents
}

/** One download of records, with what stays the same while it lasts. */
export interface Pull {
  readonly services: PullServices
  /** The patient database that it fills, even if a login opens another one meanwhile. */
  readonly database: Database
  readonly types: KnownTypes
  readonly unread: UnreadObjects
  /** Whether it is the first one of its database and login location. */
  readonly isInitial: boolean
  /** Whether an earlier one, that was cut short or of another login location, has filled the database before. */
  readonly isFilled: boolean
}
