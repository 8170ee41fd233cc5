import type { RuntimeServices } from '../common/appFramework/runtimeServices'
import type { DbNameService } from '../common/offline/store/dbNameService'
import type { StoreChoice } from '../common/offline/store/storeOf'
import type { SyncServices } from '../common/offline/sync/syncServices'
import type { PageServices } from '../common/page/services'
import type { DomainServices } from '../common/strategies/domainServices'
import type { UiHelperServices } from '../common/uiHelper/uiHelperServices'

/** What the screens of the home page use. */
export interface HomeServices
  extends Omit<PageServices, 'session'>,
    RuntimeServices,
    UiHelperServices,
    Pick<DomainServices, 'localeService' | 'locationService'>,
    Pick<StoreChoice, 'androidDbService' | 'offlineDbService'>,
    Pick<SyncServices, 'appUpdateService' | 'eventQueue' | 'schedulerService' | 'syncWatch'> {
  readonly dbNameService: DbNameService
  readonly offlineDbInitialization: () => Promise<string | undefined>
}
