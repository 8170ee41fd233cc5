import type { UserRecord } from '../records/user'
import { type Extension, extensionsIn, offeredTo } from './extension'
import { formatUrl, parseQueryParams } from './formatUrl'
import type { MergeService } from './mergeService'

type File = Readonly<Record<string, unknown>>

/** What names an app in its definition, or in the template that it follows. */
interface Description {
  readonly id?: string
  readonly description?: string
  readonly contextModel?: unknown
}

export interface AppDefinition extends Description {
  readonly instanceOf?: string
  readonly config?: File
}

export interface AppTemplate extends Description {
  readonly configOptions?: Readonly<Record<string, { readonly name: string; readonly description?: string; readonly defaultValue?: unknown }>>
}

export interface ConfigEntry<T = unknown> {
  readonly name: string
  readonly value?: T
}

/** What the product's configuration says, and what the implementation lays over it. */
interface Sides {
  readonly base: File
  readonly custom: File
}

/** One answer of both sides merged, or an answer of each. */
type Answer<T, M extends boolean> = M extends false ? readonly [base: T, custom: T] : T

interface Settings {
  readonly retrieveUserCallback: () => UserRecord | null
  readonly mergeService: MergeService
}

const nothing: Sides = { base: {}, custom: {} }
const entriesOf = (config: File = {}) => Object.fromEntries(Object.entries(config).map(([name, value]) => [name, { name, value }]))

/** What one page was configured with. Every read merges afresh: read once for a screen, not while drawing. */
export class AppDescriptor {
  id?: string
  instanceOf?: string
  description?: string
  contextModel?: unknown
  /** Folder of the page's configuration files. */
  readonly contextPath: string
  private configs = nothing
  private extensions = nothing
  private readonly pages = new Map<string, Sides>()

  constructor(
    /** Folder of the extension file. */
    readonly extensionPath: string,
    private readonly settings: Settings,
  ) {
    this.contextPath = extensionPath.split('/', 1)[0] ?? ''
  }

  setDefinition(base: AppDefinition, custom?: AppDefinition | null): void {
    this.id = custom?.id || base.id
    this.instanceOf = custom?.instanceOf || base.instanceOf
    this.description = custom?.description || base.description
    this.contextModel = custom?.contextModel || base.contextModel
    this.configs = { base: { ...this.configs.base, ...entriesOf(base.config) }, custom: entriesOf(custom?.config) }
  }

  /** Stands behind the definition, which says more exactly what the template leaves open. */
  setTemplate({ id, description, contextModel, configOptions = {} }: AppTemplate): void {
    this.instanceOf = id ?? this.instanceOf
    this.description ??= description
    this.contextModel ??= contextModel
    const options = Object.values(configOptions).map(({ name, description, defaultValue }) => [name, { name, description, value: defaultValue }])
    this.configs = { ...this.configs, base: { ...Object.fromEntries(options), ...this.configs.base } }
  }

  setExtensions(base: File, custom?: File | null): void {
    this.extensions = { base, custom: custom ?? {} }
  }

  addConfigForPage(page: string, base: File, custom?: File | null): void {
    this.pages.set(page, { base, custom: custom ?? {} })
  }

  /** In order, and only what the user's privileges allow; nothing before the user is known. */
  getExtensions<M extends boolean = true>(extensionPointId: string, type = 'all', merge = true as M): Answer<Extension[], M> {
    const privileges = this.settings.retrieveUserCallback()?.privileges
    const offered = (file: File) => (privileges ? offeredTo(privileges, extensionsIn(file), extensionPointId, type) : [])
    return this.answer(this.extensions, offered, merge)
  }

  getExtensionById<M extends boolean = true>(id: string, merge = true as M): Answer<Extension | null, M> {
    return this.answer(this.extensions, file => extensionsIn(file).find(extension => extension.id === id) ?? null, merge)
  }

  getConfig<T = unknown, M extends boolean = true>(name: string, merge = true as M): Answer<ConfigEntry<T> | null, M> {
    return this.answer(this.configs, file => (file[name] as ConfigEntry<T> | undefined) ?? null, merge)
  }

  getConfigValue<T = unknown>(name: string): T | null
  getConfigValue<T = unknown>(name: string, merge: false): Answer<ConfigEntry<T> | null, false>
  getConfigValue<T>(name: string, merge = true) {
    return merge ? (this.getConfig<T>(name)?.value ?? null) : this.getConfig<T, false>(name, false)
  }

  getConfigForPage<T extends object = File>(page: string): T
  getConfigForPage(page: string, merge: false): Answer<unknown[], false>
  getConfigForPage(page: string, merge = true) {
    const sides = this.pages.get(page) ?? nothing
    return merge ? this.answer(sides, file => file, true) : this.answer(sides, Object.values<unknown>, false)
  }

  formatUrl = formatUrl
  parseQueryParams = parseQueryParams

  private answer<T, M extends boolean>({ base, custom }: Sides, choose: (file: File) => T, merge: M): Answer<T, M> {
    const answer = merge ? choose(this.settings.mergeService.merge(base, custom)) : [choose(base), choose(custom)]
    return answer as Answer<T, M>
  }
}
