import { fetchTexts, isText, keptText, TEXTS } from './keptTexts'

/** The build writes a digest of all files here, then their names: any change makes it a new worker. */
const [version, ...files] = '__APP_FILES__'.split('|')
const KEPT = `files ${version}`

const kept = new Set(
  files.filter(file => !file.startsWith('zanvik_config/')).map(file => new URL(file, self.location.href).href),
)

/**
 * Fetches every file of this version. One that is missing fails the installation, and the version before stays in use.
 */
export async function install(): Promise<void> {
  const cache = await caches.open(KEPT)
  await cache.addAll([...kept].map(address => new Request(address, { cache: 'reload' })))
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
