import { BEGINS_AS_RECORD } from '../common/util/brokenFile'
import { diagnosticLog } from '../common/util/diagnosticLog'
import { CONFIGURATION, isLayoutFile, NEWER_IS_BROKEN } from '../common/util/layoutFiles'
import { appFiles } from './appFiles'

/**
 * The implementation's texts and print layouts change without a new version of the app. A page gets the last ones at
 * once, and the next page newer ones.
 */
export const TEXTS = 'texts'

const ROOT = new URL(CONFIGURATION, self.location.href).href
const FOLDER = `${ROOT}openmrs/i18n/`
/** How long a page waits for texts that the device has never had, in milliseconds. */
const PATIENCE = 3000
/** How long the look for newer ones may take, which no page waits for: a logo is long on its way to a village. */
const LONGEST_LOOK = 20_000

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

/** In quotation marks, as layouts name pictures, styles, scripts and what they include. */
const NAMES = /["']([^"'{}<>]+\.\w+)["']/g

/** A path into the configuration means the same file wherever the page lies; any other begins beside the layout. */
function filesNamedIn(layout: string, address: string): string[] {
  const files = [...layout.matchAll(NAMES)].map(([, name = '']) => {
    const [, path] = name.split(CONFIGURATION)
    return new URL(path === undefined ? name : ROOT + path, address).href
  })
  return [...new Set(files)].filter(isText)
}

/** Fetches what a layout names and the device lacks. Answers whether it has all that the hospital has published. */
async function bringNamed(
  cache: Cache,
  address: string,
  layout: string,
  signal?: AbortSignal,
  seen = new Set([address]),
): Promise<boolean> {
  const lacking = filesNamedIn(layout, address).filter(file => !seen.has(file))
  const found = lacking.map(async file => {
    seen.add(file)
    const last = await cache.match(file)
    const answer = last?.ok ? last : await fetch(file, { signal })
    if (!answer.ok) return answer.status === 404
    if (answer !== last) {
      if (!(await isGood(file, answer.clone(), signal))) return false
      await keep(cache, file, answer.clone())
    }
    return !file.endsWith('.html') || bringNamed(cache, file, await answer.text(), signal, seen)
  })
  return (await Promise.all(found)).every(Boolean)
}

/**
 * The last good file stays until a good one comes, and a layout until all that the next one names has come: the device
 * may be without a network from now on. That there has never been one is worth keeping too.
 */
async function askAnew(cache: Cache, address: string, signal?: AbortSignal, isAwaited = false): Promise<Response> {
  const response = await fetch(address, { signal })
  const good = await isGood(address, response.clone(), signal)
  const hasLast = (await cache.match(address))?.ok
  if (good) {
    const layout = address.endsWith('.html') ? await response.clone().text() : ''
    // The page that waits for a layout asks for the rest itself.
    const isWhole = isAwaited || (await bringNamed(cache, address, layout, signal).catch(() => false))
    if (isWhole || !hasLast) await keep(cache, address, response.clone())
  } else if (response.status === 404 && !hasLast) await keep(cache, address, response.clone())
  else {
    const isBroken = await areBroken(address, response.clone())
    if (isBroken !== null) await markLast(cache, address, isBroken)
  }
  return response.ok && !good ? noAnswer() : response
}

const refresh = (...asked: Parameters<typeof askAnew>) => askAnew(...asked).catch(noAnswer)

/** Every page's texts in each language, and the layouts with what they name, as far as the build knows of them. */
function addressesOf(appFiles: readonly string[]): readonly string[] {
  const names = new Set(appFiles.flatMap(file => file.split('i18n/')[1] ?? []))
  const layouts = appFiles.flatMap(file => `/${file}`.split(CONFIGURATION)[1] ?? []).filter(isLayoutFile)
  return [...[...names].map(name => FOLDER + name), ...layouts.map(path => ROOT + path)]
}

type Bring = (cache: Cache, address: string) => Promise<unknown>

async function bringAll(addresses: readonly string[], bring: Bring): Promise<void> {
  const cache = await caches.open(TEXTS)
  const bringThose = (isWanted: (address: string) => boolean) =>
    Promise.all(addresses.filter(isWanted).map(address => bring(cache, address)))
  // What layouts name comes first: each would fetch it again.
  await bringThose(address => !address.endsWith('.html'))
  await bringThose(address => address.endsWith('.html'))
}

/** The first use of any may be in a village. What doesn't come now, `fetchLacking` brings. */
export const fetchTexts = (appFiles: readonly string[]): Promise<void> => bringAll(addressesOf(appFiles), refresh)

/** Asks anew for what has not come yet, also for what a layout names. */
export const fetchLacking = (appFiles: readonly string[]): Promise<void> =>
  bringAll(addressesOf(appFiles), async (cache, address) => {
    const signal = AbortSignal.timeout(LONGEST_LOOK)
    const last = await cache.match(address)
    if (!last?.ok) await refresh(cache, address, signal)
    else if (address.endsWith('.html')) await bringNamed(cache, address, await last.text(), signal).catch(noAnswer)
  })

const pages = new Set([...appFiles.keys()].flatMap(file => file.split('i18n/')[1]?.split('/')[0] ?? []))

/** A language that the hospital has added comes for all pages with its first: the next one may be opened in a village. */
async function fetchLanguage(cache: Cache, address: string): Promise<void> {
  if (!address.startsWith(FOLDER)) return
  const name = address.slice(address.lastIndexOf('/'))
  const lacking = [...pages].map(
    async page => (await cache.match(FOLDER + page + name)) ?? refresh(cache, FOLDER + page + name),
  )
  await Promise.all(lacking)
}

export async function keptText(event: FetchEvent): Promise<Response> {
  const { url } = event.request
  const cache = await caches.open(TEXTS)
  const last = await cache.match(url)
  const newest = refresh(cache, url, AbortSignal.timeout(last ? LONGEST_LOOK : PATIENCE), !last)
  event.waitUntil(last ? newest : newest.then(() => fetchLanguage(cache, url)))
  return last ?? newest
}
