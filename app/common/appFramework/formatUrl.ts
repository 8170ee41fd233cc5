const PLACE = /\{\{([^}]+)\}\}/g

/** What an address wants to have filled in. */
export const placesIn = (url: string): string[] => [...url.matchAll(PLACE)].map(([, name = '']) => name)

/** Names and values of a query, the page's own when none is given. */
export const parseQueryParams = (query = window.location.search): Record<string, string> =>
  Object.fromEntries(new URLSearchParams(query))

/** Fills the places of a configured address, from the page's query too where that is asked for. */
export function formatUrl(url: string, options: Readonly<Record<string, unknown>>, useQueryParams = false): string {
  const query = useQueryParams ? parseQueryParams() : {}
  const filled = (name: string) => {
    const value = Object.hasOwn(options, name) ? options[name] : null
    return value || !useQueryParams ? value : query[name] || null
  }
  return url.replace(PLACE, (_, name: string) => String(filled(name) ?? null)).trim()
}
