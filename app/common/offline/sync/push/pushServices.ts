import type { Http, RequestOptions } from '../../../page/http/http'
import type { Constants } from '../../../util/constants/constants'
import type { PushQueue } from '../../queue/pushEvent'
import type { StoreChoice } from '../../store/storeOf'
import { PATIENCE } from '../download'
import type { LoggingService } from '../loggingService'

/** What the sending of records uses. */
export interface PushServices extends StoreChoice {
  readonly constants: Constants
  readonly eventQueue: PushQueue
  readonly http: Pick<Http, 'get' | 'latestDate' | 'post'>
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
}

/** How patients and encounters are posted. */
export const AS_RECORD: RequestOptions = {
  headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
  patience: PATIENCE,
}
