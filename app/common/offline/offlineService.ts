import type { CookieStore } from '../page/browser/cookies'
import type { KeyValueStorage } from '../page/browser/storage'
import type { PageEvents } from '../page/pageEvents'
import type { SchedulerStage } from '../records/sync'
import type { LoginInformation, PasswordDigest } from '../records/user'
import type { Constants } from '../util/constants/constants'
import { platform } from '../util/platform'
import { passwordDigest } from './passwordDigest'

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Pick<Constants, 'platform' | 'platformType' | 'encryptionType' | 'LoginInformation'>
  readonly pageEvents: Pick<PageEvents, 'emit'>
  readonly storage: KeyValueStorage
}

/** The platform that the app runs on, its lasting entries, and the login without a server. */
export class OfflineService {
  private appPlatform: string | undefined

  constructor(private readonly services: Services) {}

  /** Every call of the store asks for it, and each look at the cookies makes the browser ask another of its processes. */
  getAppPlatform(): string | undefined {
    this.appPlatform ??= this.services.$zanvikCookieStore.get(this.services.constants.platform) ?? this.platformOfBuild
    return this.appPlatform
  }

  /**
   * All cookies are gone at once when a clock that was years behind is put right. The next page must not look for its
   * records in the other kind's store, or never synchronise.
   */
  get platformOfBuild(): string | undefined {
    const { android, chromeApp } = this.services.constants.platformType
    return { device: android, browser: chromeApp, web: undefined }[platform]
  }

  setAppPlatform(platformType: string): void {
    this.appPlatform = platformType
    this.services.$zanvikCookieStore.put(this.services.constants.platform, platformType, { path: '/', expires: 365 })
  }

  /** Whether the app keeps records on the device: all but the online client do. */
  isOfflineApp(): boolean {
    return platform !== 'web'
  }

  isAndroidApp(): boolean {
    return this.getAppPlatform() === this.services.constants.platformType.android
  }

  isChromeApp(): boolean {
    return this.getAppPlatform() === this.services.constants.platformType.chromeApp
  }

  isChromeBrowser(): boolean {
    return this.getAppPlatform() === this.services.constants.platformType.chrome
  }

  /** The digest of a password for the type "SHA3"; the value itself for any other type. */
  encrypt(value: string, type: 'SHA3'): PasswordDigest
  encrypt<T>(value: T, type: string): T
  encrypt(value: unknown, type: string): unknown {
    return type === this.services.constants.encryptionType.SHA3 ? passwordDigest(String(value)) : value
  }

  getItem<T = unknown>(key: string): T | null {
    const text = this.services.storage.getItem(key)
    return text && JSON.parse(text)
  }

  setItem(key: string, value: unknown): void {
    this.services.storage.setItem(key, JSON.stringify(value ?? null))
  }

  deleteItem(key: string): void {
    this.services.storage.removeItem(key)
  }

  /** Tells the page which stage a synchronisation has reached. */
  setSchedulerStatus(stage: SchedulerStage): void {
    this.services.pageEvents.emit('schedulerStage', stage)
  }

  /** Whether these are the name, in any case, and the exact password of the last login on this device. */
  validateLoginInfo({ username, password }: { readonly username?: string; readonly password?: string }): boolean {
    const stored = this.getItem<Partial<LoginInformation>>(this.services.constants.LoginInformation)
    if (!stored?.password || username === undefined || password === undefined) return false
    if ((stored.username ?? '').toLowerCase() !== username.toLowerCase()) return false
    return sameDigest(stored.password, passwordDigest(password))
  }
}

function sameDigest(stored: Partial<PasswordDigest>, typed: PasswordDigest): boolean {
  return stored.sigBytes === typed.sigBytes && typed.words.every((word, index) => word === stored.words?.[index])
}
