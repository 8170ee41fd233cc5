import type { KeyValueStorage } from '../page/browser/storage'
import { model } from '../page/model'
import type { Translation, TranslationValues } from '../page/translation'
import { latestOnly } from '../util/calls/latestOnly'
import { asWritten } from '../util/text/decimalSign'
import { isolated } from '../util/text/text'
import { type LocaleOptions, type MergeLocaleFilesService, OWN_LANGUAGES } from './mergeLocaleFilesService'

const STORED_LANGUAGE = 'ZANVIK_TRANSLATE_LANG_KEY'
const PLACE = /\{\{\s*([^{}\s]+)\s*\}\}/g

interface Services {
  readonly mergeLocaleFilesService: Pick<MergeLocaleFilesService, 'load'>
  readonly storage: KeyValueStorage
}

/** The page's texts in the chosen language. The choice lasts for the pages to come. */
export class ZanvikTranslate implements Translation {
  private options: LocaleOptions | null = null
  private language = 'en'
  private texts: Readonly<Record<string, string>> = {}

  constructor(private readonly services: Services) {
    model(this, { services: false, options: false, change: false })
  }

  async init(options: LocaleOptions): Promise<void> {
    this.options = options
    await this.use(this.services.storage.getItem(STORED_LANGUAGE) || this.language)
  }

  /** The language in force, or a change to another, which is over once its texts are there. */
  use(): string
  use(language: string): Promise<void>
  use(language?: string): string | Promise<void> {
    return language === undefined ? this.language : this.change(language)
  }

  /** Values go in unescaped: what draws or fills in a text escapes it. A sentence may be its own key. */
  translate(key: string, values?: TranslationValues): string {
    const text = this.texts[key]
    if (typeof text !== 'string' && !values) return key
    return (text ?? key).replace(PLACE, (_, name: string) => isolated(asWritten(values?.[name] ?? '')))
  }

  /** Few hospitals write all of their own texts in every language. */
  async hasInEnglish(key: string): Promise<boolean> {
    const { options, services } = this
    return options !== null && key in (await services.mergeLocaleFilesService.load({ ...options, key: 'en' }))
  }

  private readonly change = latestOnly(
    async (language: string) => {
      const { options } = this
      if (!options) throw new Error('The page has not said whose texts it shows')
      const { mergeLocaleFilesService: files } = this.services
      // An implementation's own language may lack what is new in the app, such as why a prescription was refused. What it
      // has named itself has titles beside the keys.
      const own = OWN_LANGUAGES.includes(language) ? {} : files.load({ ...options, shouldMerge: false, key: 'en' })
      const [english, texts] = await Promise.all([own, files.load({ ...options, key: language })])
      return { language, texts: { ...english, ...texts } }
    },
    ({ language, texts }) => {
      this.texts = texts
      this.language = language
      this.services.storage.setItem(STORED_LANGUAGE, language)
      document.documentElement.lang = language.replace('_', '-')
    },
  )
}
