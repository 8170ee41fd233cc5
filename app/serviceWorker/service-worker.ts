import { CHECK_FOR_MULTIPLE_CLIENTS, TAKE_OVER, type WorkerMessage } from '../common/util/calls/workerMessages'
import { answer, install, removeOthers } from './keptFiles'

declare const self: ServiceWorkerGlobalScope

interface Routes {
  /** Newer browsers only. */
  addRoutes?(route: { readonly condition: { readonly urlPattern: URLPattern }; readonly source: 'network' }): unknown
}

self.addEventListener('install', (event: ExtendableEvent & Routes) => {
  // What is asked of the server need not wait for this worker, which the browser ends whenever nothing is asked of it.
  event.addRoutes?.({ condition: { urlPattern: new URLPattern({ pathname: '/openmrs/ws/*' }) }, source: 'network' })
  event.waitUntil(install())
})

// Pages of one version never get files of another: a new version takes over when every window of the old one is closed,
// or when the app is started anew.
self.addEventListener('activate', event => event.waitUntil(removeOthers()))

self.addEventListener('fetch', event => {
  const found = answer(event)
  if (found) event.respondWith(found)
})

/** After a forced reload the window that asks is not among those that the worker serves. */
async function tellWindows(asking: Client): Promise<void> {
  const others = (await self.clients.matchAll({ type: 'window' })).filter(({ id }) => id !== asking.id)
  const message: WorkerMessage = { type: CHECK_FOR_MULTIPLE_CLIENTS, data: others.length > 0 }
  for (const window of [asking, ...others]) window.postMessage(message)
}

self.addEventListener('message', event => {
  const message: WorkerMessage | null = event.data
  if (message?.type === CHECK_FOR_MULTIPLE_CLIENTS && event.source instanceof Client)
    event.waitUntil(tellWindows(event.source))
  if (message?.type === TAKE_OVER) event.waitUntil(self.skipWaiting())
})
