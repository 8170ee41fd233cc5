import { CHECK_FOR_MULTIPLE_CLIENTS, type WorkerMessage } from '../common/util/workerMessages'
import { answer, install, removeOthers } from './keptFiles'

declare const self: ServiceWorkerGlobalScope

self.addEventListener('install', event => event.waitUntil(install()))

// Pages of one version never get files of another: a new version takes over when every window of the old one is closed.
self.addEventListener('activate', event => event.waitUntil(removeOthers()))

self.addEventListener('fetch', event => {
  const found = answer(event.request)
  if (found) event.respondWith(found)
})

async function tellWindows(): Promise<void> {
  const windows = await self.clients.matchAll({ type: 'window' })
  const message: WorkerMessage = { type: CHECK_FOR_MULTIPLE_CLIENTS, data: windows.length > 1 }
  for (const window of windows) window.postMessage(message)
}

self.addEventListener('message', event => {
  if ((event.data as WorkerMessage | null)?.type === CHECK_FOR_MULTIPLE_CLIENTS) event.waitUntil(tellWindows())
})
