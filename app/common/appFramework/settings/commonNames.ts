import { holdsPrivilege } from '../../auth/privileges'
import type { User } from '../../auth/user'
import type { MergeLocaleFilesService } from '../../i18n/mergeLocaleFilesService'
import type { ZanvikTranslate } from '../../i18n/zanvikTranslate'
import type { Http } from '../../page/http/http'
import type { PageSession } from '../../page/session'
import type { Translation } from '../../page/translation'
import type { Constants } from '../../util/constants/constants'
import type { NamesOfTodayServices } from './namesOfToday'
import { ServerNames } from './serverNames'
import type { Known } from './settingNames'

interface Services extends NamesOfTodayServices {
  readonly $zanvikTranslate: Translation & Pick<ZanvikTranslate, 'hasInEnglish'>
  readonly constants: Pick<Constants, 'conceptSourceUrl' | 'privilegeUrl' | 'programAttributeTypes'>
  readonly http: Pick<Http, 'get'>
  readonly mergeLocaleFilesService: Pick<MergeLocaleFilesService, 'hasAll'>
  readonly session: Pick<PageSession<User>, 'currentUser'>
}

/** The style sheet can't be read in a page that opens from a file, so an icon is drawn to see whether it has one. */
function isDrawn(icon: string): boolean {
  const sign = document.createElement('i')
  sign.className = `fa ${icon}`
  document.body.append(sign)
  const { content } = getComputedStyle(sign, '::before')
  sign.remove()
  return Boolean(content) && content !== 'none'
}

/** What the settings of any page may name. To be asked when its first screen stands. */
export class CommonNames {
  readonly known: Known

  constructor(private readonly services: Services) {
    const { conceptSourceUrl, privilegeUrl, programAttributeTypes } = services.constants
    const privileges = new ServerNames(services, privilegeUrl)
    const sources = new ServerNames(services, conceptSourceUrl)
    const attributes = new ServerNames(services, programAttributeTypes)
    this.known = {
      'concept source': name => sources.has(name),
      icon: name => (isDrawn('fa-home') ? isDrawn(name) : undefined),
      'one-letter text': key => this.hasLetter(key),
      privilege: name => this.isOwnPrivilege(name) || privileges.has(name),
      'program attribute': name => attributes.has(name),
    }
  }

  /** A letter may stand for itself. A text that is only missing in the language of this person is no slip. */
  private async hasLetter(key: string): Promise<boolean | undefined> {
    const { $zanvikTranslate: texts, mergeLocaleFilesService: files } = this.services
    const text = texts.translate(key)
    if ([...text].length === 1) return true
    const isUntranslated = text === key && (await texts.hasInEnglish(key))
    return files.hasAll && !isUntranslated ? false : undefined
  }

  private isOwnPrivilege(name: string): boolean {
    return holdsPrivilege(this.services.session.currentUser?.privileges ?? [], name)
  }
}
