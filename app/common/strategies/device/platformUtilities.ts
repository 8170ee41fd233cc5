import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { Constants } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

/** Writes the month first on the tablet, the year first in the browser app. */
export class DateTimeFormatter {
  constructor(private readonly services: Pick<StoreChoice, 'offlineService'>) {}

  getDateWithoutTime = (date?: DateValue): string | null => {
    const pattern = this.services.offlineService.isAndroidApp() ? 'MM-DD-YYYY' : 'YYYY-MM-DD'
    return DateUtil.getDateTimeInSpecifiedFormat(date, pattern)
  }
}

/** Writes a row of the error log. */
export class OfflineLoggingService {
  constructor(private readonly services: StoreChoice) {}

  log = (
    uuid: string,
    failedRequest: string,
    responseStatus: number | null,
    stackTrace: unknown,
    requestPayload?: unknown,
  ) => storeOf(this.services).insertLog(uuid, failedRequest, responseStatus, stackTrace, requestPayload)
}

interface VersionSources extends Pick<StoreChoice, 'offlineService'> {
  readonly AppUpdateService: { getVersion(): string | number }
  readonly constants: Pick<Constants, 'vellicoVersion'>
}

/** Tells which version of the app is installed. */
export class AppInfoStrategy {
  constructor(private readonly services: VersionSources) {}

  getVersion(): string | number {
    const { AppUpdateService, constants, offlineService } = this.services
    return offlineService.isAndroidApp() ? AppUpdateService.getVersion() : constants.vellicoVersion
  }
}
