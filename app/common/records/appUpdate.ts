/** What the server last said about the versions of this app. */
export interface AppUpdateInfo {
  readonly latestAndroidAppUrl?: string
  readonly latestChromeAppUrl?: string
  /** The versions that the server works with. */
  readonly compatibleVersions?: readonly number[]
  readonly etag?: string | null
}

export interface AppUpdate extends AppUpdateInfo {
  /** The installed version is older than the newest one, and the server doesn't work with it any more. */
  readonly forcedUpdateRequired?: boolean
}
