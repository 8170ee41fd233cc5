import type { Http } from '../../../page/http'
import type { MessagingService } from '../../../page/messages'
import type { PageEvents } from '../../../page/pageEvents'
import type { Constants } from '../../../util/constants'
import type { OfflineService } from '../../offlineService'
import type { PushQueue } from '../../queue/pushEvent'
import type { StoreChoice } from '../../store/storeOf'
import type { EventLogService } from '../eventLogService'
import type { LoggingService } from '../loggingService'
import type { InitSyncInfo } from './initSyncInfo'

/** What the parts of the download of records use. */
export interface PullServices extends StoreChoice {
  readonly constants: Constants
  readonly dbNameService: { getDbName(username: string, locationName: string | undefined): Promise<string> }
  readonly eventLogService: EventLogService
  readonly eventQueue: Pick<PushQueue, 'betweenSaves' | 'unsentAmong'>
  readonly http: Pick<Http, 'get'>
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
  readonly pageEvents: PageEvents
  readonly initSyncInfo: InitSyncInfo
}
