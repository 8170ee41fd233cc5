import { ConfigurationService } from '../common/strategies/device/configurationService'
import { LoadConfigService } from '../common/strategies/device/loadConfigService'
import { LocaleService } from '../common/strategies/device/localeService'
import { LocationService } from '../common/strategies/device/locationService'
import { AppInfoStrategy, OfflineLoggingService } from '../common/strategies/device/platformUtilities'

/** The few domain services that the home page needs, over the local store. */
export const homeStrategies = {
  appInfoStrategy: AppInfoStrategy,
  configurationService: ConfigurationService,
  loadConfigService: LoadConfigService,
  localeService: LocaleService,
  locationService: LocationService,
  offlineLoggingService: OfflineLoggingService,
}
