/** The few domain services that the home page needs. */
import { LoadConfigService } from '../common/strategies/device/loadConfigService'
import { LocaleService } from '../common/strategies/device/localeService'
import { LocationService } from '../common/strategies/device/locationService'
import { AppInfoStrategy, OfflineLoggingService } from '../common/strategies/device/platformUtilities'
import { LocaleService as ServerLocaleService } from '../common/strategies/server/localeService'
import { LocationService as ServerLocationService } from '../common/strategies/server/locationService'
import { LoggingService } from '../common/strategies/server/platformUtilities'

export const deviceStrategies = {
  appInfoStrategy: AppInfoStrategy,
  loadConfigService: LoadConfigService,
  localeService: LocaleService,
  locationService: LocationService,
  offlineLoggingService: OfflineLoggingService,
}

export const serverStrategies = {
  localeService: ServerLocaleService,
  locationService: ServerLocationService,
  loggingService: LoggingService,
}
