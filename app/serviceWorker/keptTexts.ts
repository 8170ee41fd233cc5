/**
 * The implementation's texts change without a new version of the app. A page gets the last ones at once, and the next
 * page newer ones.
 */
export const TEXTS = 'texts'

const FOLDER = new URL('/zanvik_config/openmrs/i18n/', self.location.href).href
/** How long a page waits for texts that the device has never had, in milliseconds. */
const PATIENCE = 3000

export const isText = (address: string) => address.startsWith(FOLDER)

/** That the implementation has no such file is worth keeping too. Without an answer, what is kept stays. */
async function refresh(cache: Cache, address: string, signal?: AbortSignal): Promise<Response> {
  const response = await fetch(address, { signal }).catch(() => Response.error())
  if (response.ok || response.status === 404) await cache.put(address, response.clone())
  return response
}

/** For every page and language that the build knows of: the first use of either may be in a village. */
export async function fetchTexts(appFiles: readonly string[]): Promise<void> {
  const cache = await caches.open(TEXTS)
  const names = new Set(appFiles.flatMap(file => file.split('i18n/')[1] ?? []))
  await Promise.all([...names].map(name => refresh(cache, FOLDER + name)))
}

export async function keptText(event: FetchEvent): Promise<Response> {
  const { url } = event.request
  const cache = await caches.open(TEXTS)
  const last = await cache.match(url)
  const newest = refresh(cache, url, AbortSignal.timeout(PATIENCE))
  event.waitUntil(newest)
  return last ?? newest
}
