import { CONFIGURATION, isLayoutFile } from '../common/util/layoutFiles'

/**
 * The implementation's texts and print layouts change without a new version of the app. A page gets the last ones at
 * once, and the next page newer ones.
 */
export const TEXTS = 'texts'

const ROOT = new URL(CONFIGURATION, self.location.href).href
const FOLDER = `${ROOT}openmrs/i18n/`
/** How long a page waits for texts that the device has never had, in milliseconds. */
const PATIENCE = 3000

export const isText = (address: string) =>
  address.startsWith(FOLDER) || (address.startsWith(ROOT) && isLayoutFile(address.slice(ROOT.length)))

/** That the implementation has no such file is worth keeping too. Without an answer, what is kept stays. */
async function refresh(cache: Cache, address: string, signal?: AbortSignal): Promise<Response> {
  const response = await fetch(address, { signal }).catch(() => Response.error())
  if (response.ok || response.status === 404) await cache.put(address, response.clone())
  return response
}

/** For every page, language and layout that the build knows of: its first use may be in a village. */
export async function fetchTexts(appFiles: readonly string[]): Promise<void> {
  const cache = await caches.open(TEXTS)
  const names = new Set(appFiles.flatMap(file => file.split('i18n/')[1] ?? []))
  const layouts = appFiles.flatMap(file => `/${file}`.split(CONFIGURATION)[1] ?? []).filter(isLayoutFile)
  const addresses = [...[...names].map(name => FOLDER + name), ...layouts.map(path => ROOT + path)]
  await Promise.all(addresses.map(address => refresh(cache, address)))
}

export async function keptText(event: FetchEvent): Promise<Response> {
  const { url } = event.request
  const cache = await caches.open(TEXTS)
  const last = await cache.match(url)
  const newest = refresh(cache, url, AbortSignal.timeout(PATIENCE))
  event.waitUntil(newest)
  return last ?? newest
}
