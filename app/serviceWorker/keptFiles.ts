import { appFiles, version } from './appFiles'
import { fetchLacking, fetchTexts, isText, keptText, TEXTS } from './keptTexts'

const KEPT = `files ${version}`

/** By their address, the digests of the files that don't change within a version. */
const kept = new Map(
  [...appFiles]
    .filter(([path]) => !path.startsWith('zanvik_config/'))
    .map(([path, digest]) => [new URL(path, self.location.href).href, digest]),
)

/**
 * Fetches every file of this version. One that is missing, cut short or another one fails the installation: the version
 * before stays in use, and a later start tries again.
 */
export async function install(): Promise<void> {
  const cache = await caches.open(KEPT)
  await cache.addAll(
    [...kept].map(([address, digest]) => new Request(address, { cache: 'reload', integrity: `sha256-${digest}` })),
  )
  await fetchTexts([...appFiles.keys()])
}

export async function removeOthers(): Promise<void> {
  const old = (await caches.keys()).filter(name => name !== KEPT && name !== TEXTS)
  await Promise.all(old.map(name => caches.delete(name)))
}

/** Without opening the cache, which would bring it back after the app was removed. */
async function keptFile(address: string, request: Request): Promise<Response> {
  return (await caches.match(address, { cacheName: KEPT })) ?? fetch(request)
}

/** The page with which every start of the app begins. */
const FIRST_PAGE = new URL('index.html', self.location.href).href

/** The answer to a page's request as far as the worker has a part in it. */
export function answer(event: FetchEvent): Promise<Response> | undefined {
  const { request } = event
  if (request.method !== 'GET') return undefined
  const { origin, pathname } = new URL(request.url)
  const address = `${origin}${pathname}${pathname.endsWith('/') ? 'index.html' : ''}`
  if (address === FIRST_PAGE && request.mode === 'navigate') event.waitUntil(fetchLacking([...appFiles.keys()]))
  if (kept.has(address)) return keptFile(address, request)
  return isText(address) ? keptText(event) : undefined
}
