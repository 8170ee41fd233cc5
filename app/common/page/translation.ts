import { useServices } from './servicesContext'

export type TranslationValues = Readonly<Record<string, unknown>>

/** The texts of the language in force. A text that is no key is answered as it is. */
export interface Translation {
  translate(key: string, values?: TranslationValues): string
}

/** For views: the translating function. Used inside an observer, what is drawn follows a change of the language. */
export const useTranslate = (): Translation['translate'] => {
  const { $zanvikTranslate } = useServices<{ $zanvikTranslate: Translation }>()
  return (key, values) => $zanvikTranslate.translate(key, values)
}
