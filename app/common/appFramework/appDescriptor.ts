import type { UserRecord } from '../records/user'
import { notePlaces } from '../util/settingPlaces'
import type { ConfigContent } from './configFiles'
import { type Extension, extensionsIn, isUsableWith, offeredTo } from './extension'
import type { MergeService } from './mergeService'

interface AppDefinition {
  readonly config?: ConfigContent
}

export interface ConfigEntry<T = unknown> {
  readonly name: string
  readonly value?: T
}

interface Settings {
  readonly retrieveUserCallback: () => UserRecord | null
  readonly mergeService: MergeService
}

function addEntries(entries: Map<string, ConfigEntry>, config: ConfigContent): void {
  for (const [name, value] of Object.entries(config)) entries.set(name, { ...entries.get(name), name, value })
}

/**
 * What one page was configured with. Every read merges the implementation's side over the product's afresh, so read
 * once for a screen, not while drawing.
 */
export class AppDescriptor {
  /**
   * Folder of the page's configuration files, except the extensions: "clinical" for "clinical/outpatients".
   */
  readonly contextPath: string
  private extensionFile = 'extension.json'
  private baseExtensions: ConfigContent = {}
  private customExtensions: ConfigContent = {}
  private readonly baseConfigs = new Map<string, ConfigEntry>()
  private readonly customConfigs = new Map<string, ConfigEntry>()
  private readonly basePageConfigs = new Map<string, ConfigContent>()
  private readonly customPageConfigs = new Map<string, ConfigContent>()

  constructor(
    /** The app's name, which is the folder of its extension file. */
    readonly extensionPath: string,
    private readonly settings: Settings,
  ) {
    this.contextPath = extensionPath.replace(/\/.*/, '')
  }

  setDefinition(base: AppDefinition, custom?: AppDefinition | null): void {
    addEntries(this.baseConfigs, base.config ?? {})
    addEntries(this.customConfigs, custom?.config ?? {})
  }

  setExtensions(base: ConfigContent, custom?: ConfigContent | null, file = this.extensionFile): void {
    this.extensionFile = file
    this.baseExtensions = base
    this.customExtensions = custom ?? this.customExtensions
  }

  addConfigForPage(page: string, base: ConfigContent, custom?: ConfigContent | null): void {
    this.basePageConfigs.set(page, base)
    this.customPageConfigs.set(page, custom ?? {})
  }

  /** In order, and only what the user's privileges allow; none before the user is known. */
  getExtensions(extensionPointId: string, type = 'all'): Extension[] {
    const user = this.settings.retrieveUserCallback()
    return user ? offeredTo(user.privileges ?? [], this.extensions, extensionPointId, type) : []
  }

  /** Whether the user may use one of these extensions; nothing when there is none, or the user is not known yet. */
  offersOneOf(isMeant: (extension: Extension) => boolean): boolean | undefined {
    const user = this.settings.retrieveUserCallback()
    if (!user) return undefined
    const { privileges } = user
    const meant = this.extensions.filter(isMeant)
    return meant.length ? meant.some(extension => isUsableWith(privileges ?? [], extension)) : undefined
  }

  getConfig<T = unknown>(name: string): ConfigEntry<T> | null {
    const [base, custom] = [this.baseConfigs.get(name) ?? null, this.customConfigs.get(name) ?? null]
    if (!base && !custom) return null
    const entry = this.settings.mergeService.merge<ConfigEntry<T>>(base, custom)
    if (entry.value instanceof Object) notePlaces(entry.value, `${this.contextPath}/app.json`, ['config', name])
    return entry
  }

  getConfigValue<T = unknown>(name: string): T | null {
    return this.getConfig<T>(name)?.value ?? null
  }

  getConfigForPage<T extends object = ConfigContent>(page: string): T {
    const [base, custom] = [this.basePageConfigs.get(page) ?? {}, this.customPageConfigs.get(page) ?? {}]
    const content = this.settings.mergeService.merge<T>(base, custom)
    notePlaces(content, `${this.contextPath}/${page}.json`)
    return content
  }

  private get extensions(): Extension[] {
    const all = this.settings.mergeService.merge(this.baseExtensions, this.customExtensions)
    notePlaces(all, `${this.extensionPath}/${this.extensionFile}`)
    return extensionsIn(all)
  }
}
