/** The page's language where it is another than English, whose texts for dates and ages are fixed. */
export function otherLanguage(): string | undefined {
  const lang = globalThis.document?.documentElement.lang
  return lang && !lang.startsWith('en') ? lang : undefined
}
