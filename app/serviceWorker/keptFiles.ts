/** The build writes a digest of all files here, then their names: any change makes it a new worker. */
const [version, ...files] = '__APP_FILES__'.split('|')
const KEPT = `files ${version}`
/** The implementation's texts: the newest that the server gave. */
const TEXTS = 'texts'

const kept = new Set(files.map(file => new URL(file, self.location.href).href))

/** Fetches every file of this version. One that is missing fails the installation, and the version before stays in use. */
export async function install(): Promise<void> {
  const cache = await caches.open(KEPT)
  await cache.addAll([...kept].map(address => new Request(address, { cache: 'reload' })))
}

export async function removeOthers(): Promise<void> {
  const old = (await caches.keys()).filter(name => name !== KEPT && name !== TEXTS)
  await Promise.all(old.map(name => caches.delete(name)))
}

/** Without opening the cache, which would bring it back after the app was removed. */
async function fromDevice(address: string, request: Request): Promise<Response> {
  return (await caches.match(address, { cacheName: KEPT })) ?? fetch(request)
}

async function fromServer(request: Request): Promise<Response> {
  const cache = await caches.open(TEXTS)
  try {
    const response = await fetch(request)
    if (response.ok) await cache.put(request, response.clone())
    return response
  } catch (failure) {
    const last = await cache.match(request)
    if (last) return last
    throw failure
  }
}

/** The answer to a page's request as far as the worker has a part in it. */
export function answer(request: Request): Promise<Response> | undefined {
  if (request.method !== 'GET') return undefined
  const { origin, pathname } = new URL(request.url)
  const address = `${origin}${pathname}${pathname.endsWith('/') ? 'index.html' : ''}`
  if (kept.has(address)) return fromDevice(address, request)
  return pathname.includes('/zanvik_config/openmrs/i18n/') ? fromServer(request) : undefined
}
