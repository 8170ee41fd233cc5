// Makes "https://" and any host reach the sandbox's server, as the tablet's own shell reaches the hospital.

addEventListener('install', event => {
  // The packaged files do not wait for this worker, which a tablet doesn't have.
  event.waitUntil(
    event.addRoutes?.({ condition: { urlPattern: new URLPattern({ protocol: 'http' }) }, source: 'network' }),
  )
  skipWaiting()
})
addEventListener('activate', event => event.waitUntil(clients.claim()))
addEventListener('message', event => event.waitUntil(clients.claim()))

async function reachSandbox(request) {
  const { pathname, search } = new URL(request.url)
  const carries = request.method !== 'GET' && request.method !== 'HEAD'
  return fetch(pathname + search, {
    method: request.method,
    headers: request.headers,
    body: carries ? await request.blob() : undefined,
    // To the page this is another host: cookies go there only when the page asks for it, as it must on the tablet.
    credentials: request.credentials === 'include' ? 'include' : 'omit',
    cache: request.cache,
    redirect: request.redirect,
  })
}

addEventListener('fetch', event => {
  if (new URL(event.request.url).protocol === 'https:' && event.request.mode !== 'navigate')
    event.respondWith(reachSandbox(event.request))
})
