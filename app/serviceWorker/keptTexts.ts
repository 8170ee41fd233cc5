import { BEGINS_AS_RECORD } from '../common/util/brokenFile'
import { diagnosticLog } from '../common/util/diagnosticLog'
import { CONFIGURATION, isLayoutFile, NEWER_IS_BROKEN } from '../common/util/layoutFiles'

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

/** Nobody has it: whoever answers it with a page, such as a network's login, answers everything with one. */
const NO_LAYOUT = `${ROOT}openmrs/apps/no-such-layout.html`
const IS_WHOLE_PAGE = /^\s*<(!doctype|html)/i

const noAnswer = () => Response.error()

async function isLayout(text: string, signal?: AbortSignal): Promise<boolean> {
  const other = await fetch(NO_LAYOUT, { signal, cache: 'no-store' }).catch(noAnswer)
  if (!other.ok) return other.type !== 'error'
  return !IS_WHOLE_PAGE.test(text) && (await other.text()) !== text
}

const isRecord = (data: unknown) => typeof data === 'object' && data !== null && !Array.isArray(data)

/** Whether the answer is the file that was asked for. A page that came in its place has status 200 too. */
async function isGood(address: string, response: Response, signal?: AbortSignal): Promise<boolean> {
  if (!response.ok) return false
  if (address.endsWith('.json')) return isRecord(await response.json().catch(() => null))
  if (address.endsWith('.html')) return isLayout(await response.text(), signal)
  return !response.headers.get('Content-Type')?.startsWith('text/html')
}

/** Whether newer texts are broken. Null if the answer doesn't tell: a page that came in their place is no record. */
async function areBroken(address: string, response: Response): Promise<boolean | null> {
  if (!address.endsWith('.json')) return null
  if (response.status === 404) return false
  return response.ok && BEGINS_AS_RECORD.test(await response.text()) ? true : null
}

/** The page that gets the last texts tells whether newer ones are broken. */
async function markLast(cache: Cache, address: string, isBroken: boolean): Promise<void> {
  const last = await cache.match(address)
  const headers = { 'Content-Type': 'application/json', ...(isBroken && { [NEWER_IS_BROKEN]: 'true' }) }
  await cache.put(address, new Response(last?.ok ? await last.text() : '{}', { headers }))
}

/** A disk that is full takes nothing more, and the page gets its file all the same. */
const keep = (cache: Cache, address: string, response: Response) =>
  cache.put(address, response).catch(failure => diagnosticLog(`${address} could not be kept`, failure))

/** The last good file stays until a good one comes. That there has never been one is worth keeping too. */
async function askAnew(cache: Cache, address: string, signal?: AbortSignal): Promise<Response> {
  const response = await fetch(address, { signal })
  const good = await isGood(address, response.clone(), signal)
  const isMissing = response.status === 404 && !(await cache.match(address))?.ok
  if (good || isMissing) await keep(cache, address, response.clone())
  else {
    const isBroken = await areBroken(address, response.clone())
    if (isBroken !== null) await markLast(cache, address, isBroken)
  }
  return response.ok && !good ? noAnswer() : response
}

const refresh = (cache: Cache, address: string, signal?: AbortSignal) => askAnew(cache, address, signal).catch(noAnswer)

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
