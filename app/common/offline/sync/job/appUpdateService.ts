/*
 * Asks the server for its version file, keeps the last answer on the device and measures the
 * installed version against it. Each request carries the ETag of the kept answer, if there is one:
 * a 200 replaces that answer, a 304 leaves it in force and a 404 removes it. The two checks read
 * only what is kept, so they tell of the last answer until getUpdateInfo has run again.
 */
import { isRecord } from '../../../page/http/answers'
import { failureStatus, type Http } from '../../../page/http/http'
import type { AppUpdate, AppUpdateInfo } from '../../../records/appUpdate'
import type { Constants } from '../../../util/constants/constants'
import type { OfflineService } from '../../offlineService'
import { askForChanged } from '../download'

const STORED = 'appUpdateInfo'

interface Services {
  readonly appInfoStrategy: { getVersion(): string | number }
  readonly constants: Pick<Constants, 'offlineMetadataUrl'>
  readonly http: Pick<Http, 'get'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'deleteItem'>
}

/** Knows which versions of this app the server works with. */
export class AppUpdateService {
  constructor(private readonly services: Services) {}

  /** Nothing while the server never said anything about versions. */
  async getUpdateInfo(): Promise<AppUpdate | undefined> {
    const { constants, http, offlineService } = this.services
    try {
      const answer = await askForChanged<AppUpdateInfo>(http, constants.offlineMetadataUrl, this.stored?.etag, {
        accepts: isRecord,
      })
      if (answer.status === 200) {
        const { latestAndroidAppUrl, latestChromeAppUrl, compatibleVersions } = answer.data
        offlineService.setItem(STORED, {
          latestAndroidAppUrl,
          latestChromeAppUrl,
          compatibleVersions,
          etag: answer.header('ETag'),
        })
      }
    } catch (failure) {
      const status = failureStatus(failure)
      if (status === 404) {
        offlineService.deleteItem(STORED)
        return {}
      }
      // A 304 comes as a failure too, and goes on to the kept answer below. Anything else, a
      // missing connection included, is for the caller to handle.
      if (status !== 304) throw failure
    }
    return (
      this.stored && {
        ...this.stored,
        forcedUpdateRequired: this.isUpdateRequired(),
      }
    )
  }

  isUpdateAvailable(): boolean {
    // Without versions Math.max gives -Infinity, so nothing is available.
    return Math.max(...this.versions) > this.installed
  }

  /** The server no longer works with the installed version. */
  isUpdateRequired(): boolean {
    return this.isUpdateAvailable() && !this.versions.includes(this.installed)
  }

  get stored(): AppUpdateInfo | undefined {
    return this.services.offlineService.getItem<AppUpdateInfo>(STORED) ?? undefined
  }

  private get installed(): number {
    return Number(this.services.appInfoStrategy.getVersion())
  }

  /**
   * Entries that are no numbers are dropped: a single NaN would make Math.max NaN and hide each
   * update.
   */
  private get versions(): readonly number[] {
    // The file is written by hand, and one version may stand there without a list.
    return [this.stored?.compatibleVersions ?? []].flat().map(Number).filter(Number.isFinite)
  }
}
