import { diagnosticLog } from '../common/util/diagnosticLog'
import { fetchTexts, isText, keptText, TEXTS } from './keptTexts'

/** The build writes a digest of all files here, then their names: any change makes it a new worker. */
const [version, ...files] = '__APP_FILES__'.split('|')
const KEPT = `files ${version}`

const kept = new Set(
  files.filter(file => !file.startsWith('zanvik_config/')).map(file => new URL(file, self.location.href).href),
)

interface InstallEvent extends ExtendableEvent {
  /** Missing in older browsers. */
  addRoutes?(routes: readonly object[]): Promise<void>
}

/**
 * Lets the browser look the app's files up by itself, so that no page waits for this worker to start and to answer for
 * each of them. What is not kept comes from the network, as it does by `answer`.
 */
export async function addRoutes(event: InstallEvent): Promise<void> {
  const folders = ['*index.html', 'scripts/*', 'assets/*', 'images/*', 'i18n/*']
  const routeOf = (pathname: string) => ({
    condition: {
      urlPattern: new URLPattern({ pathname, search: '', baseURL: self.location.href }),
      requestMethod: 'GET',
    },
    source: { cacheName: KEPT },
  })
  try {
    await event.addRoutes?.(folders.map(routeOf))
  } catch (failure) {
    diagnosticLog('The browser leaves all requests to the service worker', failure)
  }
}

/** A server may say that its files vary with the browser. A kept one would then answer no request of a page's. */
async function keep(cache: Cache, address: string): Promise<void> {
  const { body, headers, ok, status } = await fetch(address, { cache: 'reload' })
  if (!ok) throw new Error(`${address} answers ${status}`)
  const ownHeaders = new Headers(headers)
  ownHeaders.delete('Vary')
  await cache.put(address, new Response(body, { headers: ownHeaders }))
}

/**
 * Fetches every file of this version. One that is missing fails the installation, and the version before stays in use.
 */
export async function install(): Promise<void> {
  const cache = await caches.open(KEPT)
  await Promise.all([...kept].map(address => keep(cache, address)))
  await fetchTexts(files)
}

export async function removeOthers(): Promise<void> {
  const old = (await caches.keys()).filter(name => name !== KEPT && name !== TEXTS)
  await Promise.all(old.map(name => caches.delete(name)))
}

/** Without opening the cache, which would bring it back after the app was removed. */
async function keptFile(address: string, request: Request): Promise<Response> {
  return (await caches.match(address, { cacheName: KEPT })) ?? fetch(request)
}

/** The answer to a page's request as far as the worker has a part in it. */
export function answer(event: FetchEvent): Promise<Response> | undefined {
  const { request } = event
  if (request.method !== 'GET') return undefined
  const { origin, pathname } = new URL(request.url)
  const address = `${origin}${pathname}${pathname.endsWith('/') ? 'index.html' : ''}`
  if (kept.has(address)) return keptFile(address, request)
  return isText(address) ? keptText(event) : undefined
}
