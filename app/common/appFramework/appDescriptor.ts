import type { UserRecord } from '../records/user'
import { notePlaces } from '../util/settingPlaces'
import type { ConfigContent } from './configFiles'
import {
  addPoints,
  type Extension,
  type ExtensionPoint,
  extensionsIn,
  isUsableWith,
  offeredTo,
  pointsIn,
} from './extension'
import type { MergeService } from './mergeService'

/** What names an app in its definition, or in the template that it follows. */
interface Description {
  readonly id?: string
  readonly description?: string
  readonly contextModel?: unknown
}

interface AppDefinition extends Description {
  readonly instanceOf?: string
  readonly extensionPoints?: readonly (ExtensionPoint | null)[]
  readonly config?: ConfigContent
}

interface ConfigOption {
  readonly name: string
  readonly description?: string
  readonly defaultValue?: unknown
}

interface AppTemplate extends Description {
  readonly configOptions?: Readonly<Record<string, ConfigOption>> | readonly ConfigOption[]
}

export interface ConfigEntry<T = unknown> {
  readonly name: string
  readonly description?: string
  readonly value?: T
}

/** What the product's configuration says, and what the implementation lays over it. */
type Apart<T> = readonly [base: T, custom: T]

interface Settings {
  readonly retrieveUserCallback: () => UserRecord | null
  readonly mergeService: MergeService
}

function addEntries(entries: Map<string, ConfigEntry>, config: ConfigContent): void {
  for (const [name, value] of Object.entries(config)) entries.set(name, { ...entries.get(name), name, value })
}

/**
 * What one page was configured with. Every read merges the implementation's side over the product's afresh, so read
 * once for a screen, not while drawing. With `merge` false a read answers both sides apart.
 */
export class AppDescriptor {
  id?: string
  instanceOf?: string
  description?: string
  contextModel?: unknown
  readonly baseExtensionPoints: ExtensionPoint[] = []
  readonly customExtensionPoints: ExtensionPoint[] = []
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
    this.id = custom?.id || base.id
    this.instanceOf = custom?.instanceOf || base.instanceOf
    this.description = custom?.description || base.description
    this.contextModel = custom?.contextModel || base.contextModel
    addPoints(this.baseExtensionPoints, base.extensionPoints)
    addPoints(this.customExtensionPoints, custom?.extensionPoints)
    addEntries(this.baseConfigs, base.config ?? {})
    addEntries(this.customConfigs, custom?.config ?? {})
  }

  /** Stands behind the definition, which says more exactly what the template leaves open. */
  setTemplate({ id, description, contextModel, configOptions = {} }: AppTemplate): void {
    this.instanceOf = id
    this.description ??= description
    this.contextModel ??= contextModel
    for (const { name, description, defaultValue } of Object.values(configOptions))
      this.baseConfigs.set(name, { name, value: defaultValue, ...this.baseConfigs.get(name), description })
  }

  setExtensions(base: ConfigContent, custom?: ConfigContent | null, file = this.extensionFile): void {
    this.extensionFile = file
    this.baseExtensions = base
    this.customExtensions = custom ?? this.customExtensions
    addPoints(this.baseExtensionPoints, pointsIn(base))
    addPoints(this.customExtensionPoints, pointsIn(custom ?? {}))
  }

  addConfigForPage(page: string, base: ConfigContent, custom?: ConfigContent | null): void {
    this.basePageConfigs.set(page, base)
    this.customPageConfigs.set(page, custom ?? {})
  }

  /** In order, and only what the user's privileges allow; none before the user is known. */
  getExtensions(extensionPointId: string, type?: string, merge?: true): Extension[]
  getExtensions(extensionPointId: string, type: string | undefined, merge: false): Apart<Extension[]>
  getExtensions(extensionPointId: string, type = 'all', merge = true): Extension[] | Apart<Extension[]> {
    const user = this.settings.retrieveUserCallback()
    return this.fromExtensions(
      all => (user ? offeredTo(user.privileges ?? [], all, extensionPointId, type) : []),
      merge,
    )
  }

  getExtensionById(id: string, merge?: true): Extension | null
  getExtensionById(id: string, merge: false): Apart<Extension | null>
  getExtensionById(id: string, merge = true): Extension | null | Apart<Extension | null> {
    return this.fromExtensions(all => all.find(extension => extension.id === id) ?? null, merge)
  }

  /** Whether the user may use one of these extensions; nothing when there is none, or the user is not known yet. */
  offersOneOf(isMeant: (extension: Extension) => boolean): boolean | undefined {
    const user = this.settings.retrieveUserCallback()
    if (!user) return undefined
    const { privileges } = user
    const meant = this.extensions.filter(isMeant)
    return meant.length ? meant.some(extension => isUsableWith(privileges ?? [], extension)) : undefined
  }

  getConfig<T = unknown>(name: string, merge?: true): ConfigEntry<T> | null
  getConfig(name: string, merge: false): Apart<ConfigEntry | null>
  getConfig(name: string, merge = true): ConfigEntry | null | Apart<ConfigEntry | null> {
    const [base, custom] = [this.baseConfigs.get(name) ?? null, this.customConfigs.get(name) ?? null]
    if (!merge) return [base, custom]
    if (!base && !custom) return null
    const entry = this.settings.mergeService.merge<ConfigEntry>(base, custom)
    if (entry.value instanceof Object) notePlaces(entry.value, `${this.contextPath}/app.json`, ['config', name])
    return entry
  }

  getConfigValue<T = unknown>(name: string, merge?: true): T | null
  getConfigValue(name: string, merge: false): Apart<ConfigEntry | null>
  getConfigValue(name: string, merge = true): unknown {
    return merge ? (this.getConfig(name)?.value ?? null) : this.getConfig(name, false)
  }

  getConfigForPage<T extends object = ConfigContent>(page: string, merge?: true): T
  getConfigForPage(page: string, merge: false): Apart<unknown[]>
  getConfigForPage(page: string, merge = true): object {
    const [base, custom] = [this.basePageConfigs.get(page) ?? {}, this.customPageConfigs.get(page) ?? {}]
    if (!merge) return [Object.values(base), Object.values(custom)]
    const content = this.settings.mergeService.merge(base, custom)
    notePlaces(content, `${this.contextPath}/${page}.json`)
    return content
  }

  private fromExtensions<T>(choose: (extensions: readonly Extension[]) => T, merge: boolean): T | Apart<T> {
    if (merge) return choose(this.extensions)
    return [choose(extensionsIn(this.baseExtensions)), choose(extensionsIn(this.customExtensions))]
  }

  private get extensions(): Extension[] {
    const all = this.settings.mergeService.merge(this.baseExtensions, this.customExtensions)
    notePlaces(all, `${this.extensionPath}/${this.extensionFile}`)
    return extensionsIn(all)
  }
}
