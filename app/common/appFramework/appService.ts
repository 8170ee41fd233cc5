import type { UIRouter } from '@uirouter/core'
import type { SessionService } from '../auth/sessionService'
import type { ConfigFaults } from '../page/configFaults'
import { failureStatus, type Http, type HttpAnswer, NO_ANSWER } from '../page/http/http'
import type { MessagingService } from '../page/messages/messages'
import type { PageEvents } from '../page/pageEvents'
import type { Envelope } from '../records/common'
import type { UserRecord } from '../records/user'
import { BrokenFile } from '../util/brokenFile'
import type { Constants } from '../util/constants/constants'
import { sameRecord } from '../util/sameRecord'
import { notePlaces } from '../util/settingPlaces'
import { AppDescriptor } from './appDescriptor'
import { type ConfigContent, type ConfigFile, type ConfigFileSource, ConfigFiles } from './configFiles'
import type { MergeService } from './mergeService'
import type { SettingNames } from './settings/settingNames'
import { type FileKinds, kindOf, usable } from './settings/usable'

/** Which files a page reads beside those of its own pages. */
interface AppParts {
  readonly app?: boolean
  readonly extension?: boolean
  readonly template?: boolean
}

interface Services {
  readonly configFaults: ConfigFaults
  readonly fileKinds: FileKinds
  readonly constants: Pick<Constants, 'baseUrl' | 'customUrl'>
  readonly http: Pick<Http, 'get'>
  readonly loadConfigService: ConfigFileSource
  readonly mergeService: MergeService
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly pageEvents: PageEvents
  readonly router: UIRouter
  readonly sessionService: Pick<SessionService, 'loadCredentials' | 'loadProviders'>
  readonly settingNames: Pick<SettingNames, 'note'>
}

/** The suffix stands in the page's address: whoever sends one must not choose a file from elsewhere on the server. */
const LEADS_ELSEWHERE = /[/\\?#%]/g

const extensionFile = (suffix?: string) =>
  suffix && suffix.toLowerCase() !== 'default'
    ? `extension-${suffix.replace(LEADS_ELSEWHERE, '')}.json`
    : 'extension.json'

/** Sets a page up: its user, its configuration and its extensions. */
export class AppService {
  private descriptor: AppDescriptor | null = null
  /** By the name of the configuration in a screen's address. */
  private readonly descriptors = new Map<string, AppDescriptor>()
  private user: UserRecord | null = null
  private readonly files: ConfigFiles
  /** Of pages that this client may not have: nobody needs to hear that one is missing. */
  private readonly othersFiles: ConfigFiles

  constructor(private readonly services: Services) {
    this.files = new ConfigFiles(services)
    this.othersFiles = new ConfigFiles(services, { expected: [404] })
  }

  /** Over when the user and all files are there. A missing file leaves its part of the descriptor empty. */
  async initApp(
    appName: string,
    parts: AppParts = { app: true, extension: true },
    extensionFileSuffix?: string,
    configPages: readonly string[] = [],
  ): Promise<AppDescriptor> {
    const descriptor = this.emptyDescriptor(appName)
    // A screen that is still open goes on with the last one until this one is whole.
    this.descriptor ??= descriptor
    const { contextPath, extensionPath } = descriptor
    const extensions = extensionFile(extensionFileSuffix)
    const [user] = await Promise.all([
      this.loadUser(),
      parts.extension &&
        this.load(`${extensionPath}/${extensions}`, (base, custom) =>
          descriptor.setExtensions(base, custom, extensions),
        ),
      parts.template && this.load(`${contextPath}/appTemplate.json`, template => descriptor.setTemplate(template)),
      parts.app && this.load(`${contextPath}/app.json`, (base, custom) => descriptor.setDefinition(base, custom)),
      ...configPages.map(page => this.loadPage(descriptor, page)),
    ])
    this.descriptor = descriptor
    if (extensionFileSuffix) this.descriptors.set(extensionFileSuffix, descriptor)
    this.user = user
    this.services.pageEvents.emit('event:appExtensions-loaded')
    return descriptor
  }

  /** Only the extensions of a page's configuration, for the same user. A broken file has none. */
  async extensionsOf(appName: string): Promise<AppDescriptor> {
    const descriptor = this.emptyDescriptor(appName)
    try {
      const file = await this.othersFiles.find(`${appName}/extension.json`, appName)
      if (file) descriptor.setExtensions(file.base, file.custom)
    } catch (failure) {
      if (!(failure instanceof BrokenFile)) throw failure
    }
    return descriptor
  }

  /** Of the screen that opens, or else of the one that is open: a move to another may have failed, or be given up. */
  getAppDescriptor(): AppDescriptor | null {
    const { params, transition } = this.services.router.globals
    return this.descriptors.get((transition?.params() ?? params).configName) ?? this.descriptor
  }

  getAppName(): string | undefined {
    return this.descriptor?.extensionPath
  }

  configBaseUrl(): string {
    return this.services.constants.baseUrl
  }

  /** A file of the page's configuration, with the implementation's changes; both apart when `merge` is false. */
  async loadConfig<T extends object>(name: string, merge?: true): Promise<T>
  async loadConfig<T extends object>(name: string, merge: false): Promise<T | readonly [base: T, custom: T]>
  async loadConfig(name: string, merge = true) {
    const path = `${this.contextPath}/${name}`
    const file = await this.files.find(path, this.contextPath)
    if (!file) throw new Error(`The configuration has no ${path}`)
    const { base, custom } = file
    if (!merge) return custom ? [base, custom] : base
    const content = this.usable(this.services.mergeService.merge(base, custom), path)
    notePlaces(content, path)
    return content
  }

  loadCsvFileFromConfig(name: string): Promise<Envelope<string | undefined>> {
    return this.services.loadConfigService.loadConfig(
      `${this.configBaseUrl()}${this.contextPath}/${name}`,
      this.contextPath,
    )
  }

  /** A file that the app itself brings, such as "config/visitMandatoryTab.json". */
  loadMandatoryConfig<T>(path: string): Promise<HttpAnswer<T>> {
    return this.services.http.get(path)
  }

  private get contextPath(): string {
    if (!this.descriptor) throw new Error('The page has no configuration yet')
    return this.descriptor.contextPath
  }

  private emptyDescriptor(appName: string): AppDescriptor {
    return new AppDescriptor(appName, {
      retrieveUserCallback: () => this.user,
      mergeService: this.services.mergeService,
    })
  }

  private async loadUser(): Promise<UserRecord> {
    const user = await this.services.sessionService.loadCredentials()
    await this.services.sessionService.loadProviders()
    return user
  }

  /** Hands over what a file holds, unless it is missing or empty. A record in a list's place is a fault of the file. */
  private async load(path: string, use: (base: ConfigContent, custom: ConfigContent | null) => void): Promise<void> {
    const file = await this.files.find(path, this.contextPath)
    if (!file || Object.keys(file.base).length === 0) return
    try {
      use(...this.usableParts(file, path))
      this.noteNames(path, file)
    } catch (failure) {
      throw new BrokenFile(failure, path)
    }
  }

  /** What the file lacks may stand in its override, and the other way round. */
  private usableParts({ base, custom }: ConfigFile, path: string): [ConfigContent, ConfigContent | null] {
    const { configFaults, fileKinds, mergeService } = this.services
    // A device has one file, which is the override of itself.
    if (!custom || sameRecord(base, custom)) return [this.usable(base, path), null]
    const kind = kindOf(fileKinds, path)
    const parts: [ConfigContent, ConfigContent] = [
      usable(base, kind, path, configFaults, 'held'),
      usable(custom, kind, `the override of ${path}`, configFaults, 'held'),
    ]
    usable(mergeService.merge(...parts), kind, path, configFaults, 'lacking')
    return parts
  }

  private usable<T extends object>(content: T, path: string): T {
    const { configFaults, fileKinds } = this.services
    return usable(content, kindOf(fileKinds, path), path, configFaults)
  }

  private noteNames(path: string, { base, custom }: ConfigFile): void {
    const { fileKinds, mergeService, settingNames } = this.services
    const kind = kindOf(fileKinds, path)
    if (kind) settingNames.note(path, kind, () => mergeService.merge(base, custom))
  }

  private async loadPage(descriptor: AppDescriptor, page: string): Promise<void> {
    try {
      await this.load(`${descriptor.contextPath}/${page}.json`, (base, custom) =>
        descriptor.addConfigForPage(page, base, custom),
      )
    } catch (failure) {
      // Nothing is known of a file that has not come.
      if (failureStatus(failure) === NO_ANSWER) throw failure
      this.services.messagingService.showMessage(
        'error',
        `Incorrect Configuration:  ${failure instanceof Error ? failure.message : failure}`,
      )
      throw failure
    }
  }
}
