import type { RuntimeServices } from '../common/appFramework/runtimeServices'
import type { DbNameService } from '../common/offline/store/dbNameService'
import type { StoreChoice } from '../common/offline/store/storeOf'
import type { SyncServices } from '../common/offline/sync/syncServices'
import type { PageServices } from '../common/page/services'

type Downloads =
  | 'offlineConfigInitialization'
  | 'offlineLocationInitialization'
  | 'offlinePull'
  | 'offlineReferenceDataInitialization'
  | 'initSyncInfo'

/** What the steps of the setup page use. */
export interface SetupServices
  extends Omit<PageServices, 'session'>,
    RuntimeServices,
    Pick<StoreChoice, 'androidDbService' | 'offlineDbService'>,
    Pick<SyncServices, Downloads> {
  readonly dbNameService: Pick<DbNameService, 'getDbNameAt'>
  readonly offlineDbInitialization: () => Promise<unknown>
}
