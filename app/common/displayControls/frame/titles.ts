import { type Titled, titleTranslate } from '../../i18n/titleTranslate'
import { useTranslate } from '../../page/translation'

/** For views: the title of a section or of a control's settings. */
export function useTitle(titled: Titled | string | null | undefined): string {
  return titleTranslate(useTranslate(), titled) ?? ''
}

/** The heading of a dialog that shows all of a section. */
export function useAllOf(title: string): string {
  return `${useTranslate()('ALL_KEY')} ${title}`
}
