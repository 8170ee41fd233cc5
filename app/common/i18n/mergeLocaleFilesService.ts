import type { MergeService } from '../appFramework/mergeService'
import { failureStatus, type Http } from '../page/http/http'
import type { MessagingService } from '../page/messages/messages'
import { BrokenFile, recordIn } from '../util/brokenFile'
import type { Constants } from '../util/constants/constants'
import { NEWER_IS_BROKEN } from '../util/layoutFiles'

/** The texts of one page in one language, by key. Null in an implementation's table removes the text of that key. */
export type TextTable = Readonly<Record<string, string | null>>

/** Locale files that a build has put into the page, by "page/locale_language.json". */
export interface PackedTexts {
  readonly base: Readonly<Record<string, TextTable>>
  readonly custom: Readonly<Record<string, TextTable>>
  /** The implementation's print layouts and their files, by their path in the configuration. */
  readonly layouts?: Readonly<Record<string, string>>
}

declare const __PACKED_TEXTS__: PackedTexts | undefined

/** Set when the build is made, for pages that open from the device's files: there nothing can be requested. */
export const packedTexts = typeof __PACKED_TEXTS__ === 'undefined' ? null : __PACKED_TEXTS__

export interface LocaleOptions {
  /** Name of the page: "home", "clinical", "registration" or "offline". */
  readonly app: string
  /** Whether the implementation's texts are laid over the page's own. */
  readonly shouldMerge: boolean
}

/** The implementation's texts may lie on the server, and no page waits long for a network that doesn't answer. */
const ANSWER_WITHIN = 5000

/** Those of the app itself. The implementation may add others. */
export const OWN_LANGUAGES: readonly string[] = ['en', 'es', 'fr', 'pt_BR']

interface Services {
  readonly constants: Pick<Constants, 'offlineRootDir'>
  readonly http: Pick<Http, 'get'>
  readonly mergeService: MergeService
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly packedTexts: PackedTexts | null
}

export class MergeLocaleFilesService {
  /** Whether a text that is missing is in no file. Those of a tablet may be older than its other settings. */
  hasAll: boolean

  constructor(private readonly services: Services) {
    this.hasAll = !services.packedTexts
  }

  /** Never fails: a file that cannot be read counts as empty, and a key that neither file has shows as it is. */
  async load({
    app,
    shouldMerge,
    key,
  }: LocaleOptions & { readonly key: string }): Promise<Readonly<Record<string, string>>> {
    const file = `${app}/locale_${key}.json`
    const [base, custom] = await Promise.all([this.base(file), shouldMerge ? this.custom(file) : {}])
    return this.services.mergeService.merge<Record<string, string>>(base, custom)
  }

  async hasTexts(app: string, language: string): Promise<boolean> {
    if (OWN_LANGUAGES.includes(language)) return true
    return Object.keys(await this.load({ app, shouldMerge: true, key: language })).length > 0
  }

  private base(file: string): Promise<TextTable> | TextTable {
    const { packedTexts } = this.services
    return packedTexts ? (packedTexts.base[file] ?? {}) : this.request(`../i18n/${file}`)
  }

  private custom(file: string): Promise<TextTable> | TextTable {
    const { packedTexts, constants } = this.services
    const root = constants.offlineRootDir.replace(/\/$/, '')
    return packedTexts
      ? (packedTexts.custom[file] ?? {})
      : this.request(`${root}/zanvik_config/openmrs/i18n/${file}`, ANSWER_WITHIN)
  }

  private async request(address: string, timeout?: number): Promise<TextTable> {
    try {
      const { data, header } = await this.services.http.get<TextTable>(address, { timeout })
      const file = address.slice(address.lastIndexOf('i18n/'))
      if (header(NEWER_IS_BROKEN))
        this.services.messagingService.showMessage('error', String(new BrokenFile('It is no JSON', file)))
      return recordIn(data, file)
    } catch (failure) {
      if (failureStatus(failure) !== 404) this.hasAll = false
      if (failure instanceof BrokenFile) this.services.messagingService.showMessage('error', String(failure))
      return {} // Most implementations have few files of their own, and a missing text shows as its key.
    }
  }
}
