/*
 * Lists what the container makes for a page, and the types under which pages and services then
 * find it. `runtimeServices` says how each entry comes about: a class to be constructed, or a
 * ready value wrapped in `asValue`. `RuntimeServices` describes the results. Services reach one
 * another by these keys, as `OfflineStatusService` reads `appService` from the object given to its
 * constructor, so a key must be the same in both places and in its readers.
 */
import { asValue } from 'awilix'
import { type AuthServices, authServices } from '../auth/authServices'
import { Age } from '../domain/patient/age'
import { MergeLocaleFilesService, type PackedTexts, packedTexts } from '../i18n/mergeLocaleFilesService'
import { ZanvikTranslate } from '../i18n/zanvikTranslate'
import { ExceptionHandler } from '../logging/exceptionHandler'
import { type PlatformServices, platformServices } from '../offline/platformServices'
import type { Registrations } from '../page/createPage'
import { PageAccess } from './access/pageAccess'
import { AppService } from './appService'
import { Configurations } from './configurations'
import { DynamicResourceLoader } from './dynamicResourceLoader'
import { MergeService } from './mergeService'
import { OfflineStatusService } from './network/offlineStatusService'
import { CommonNames } from './settings/commonNames'
import { SettingNames } from './settings/settingNames'
import type { FileKinds } from './settings/usable'

/**
 * What all pages share above the store: user, texts, configuration. Beside `pageServices` it needs a
 * `loadConfigService`, a `configurationService` and a `loggingService`, each in the form of the page's platform.
 */
export interface RuntimeServices extends PlatformServices, AuthServices {
  readonly $zanvikTranslate: ZanvikTranslate
  readonly age: Age
  readonly appService: AppService
  /**
   * Making it asks the server for nothing: its lists of names are read when a name is first looked
   * up.
   */
  readonly commonNames: CommonNames
  readonly configurations: Configurations
  readonly dynamicResourceLoader: DynamicResourceLoader
  readonly exceptionHandler: ExceptionHandler
  /** What the page's configuration files may hold. */
  readonly fileKinds: FileKinds
  readonly mergeLocaleFilesService: MergeLocaleFilesService
  readonly mergeService: MergeService
  /**
   * Being constructed doesn't start the watch; that takes a call of `setOfflineOptions`. Until
   * then `news` stays null and the banner hidden.
   */
  readonly offlineStatusService: OfflineStatusService
  /**
   * May be null, so a reader has to cope without packed texts.
   */
  readonly packedTexts: PackedTexts | null
  readonly pageAccess: PageAccess
  readonly settingNames: SettingNames
}

/**
 * The spreads come first, so an entry below would replace one of the same name from the platform
 * or the login. `satisfies` checks the entries but keeps their exact types.
 */
export const runtimeServices = {
  ...platformServices,
  ...authServices,
  $zanvikTranslate: ZanvikTranslate,
  age: Age,
  appService: AppService,
  commonNames: CommonNames,
  configurations: Configurations,
  dynamicResourceLoader: DynamicResourceLoader,
  exceptionHandler: ExceptionHandler,
  fileKinds: asValue<FileKinds>({}),
  mergeLocaleFilesService: MergeLocaleFilesService,
  mergeService: MergeService,
  offlineStatusService: OfflineStatusService,
  packedTexts: asValue(packedTexts),
  pageAccess: PageAccess,
  settingNames: SettingNames,
} satisfies Registrations
