import { pause } from './calls/pause'
import { hasOtherWindows } from './calls/workerMessages'

/** How long the page before this one may still hold the store's files, in milliseconds. */
const PATIENCE = 5000

/** Over when the database is gone, which waits for every window that has it open. */
const deleteDatabase = (name: string) =>
  new Promise<void>((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => resolve()
    request.onerror = () => reject(request.error)
  })

async function deleteCaches(): Promise<void> {
  const names = await caches.keys()
  await Promise.all(names.map(name => caches.delete(name)))
}

async function deleteWhenFree(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  const end = Date.now() + PATIENCE
  for (;;) {
    try {
      return await folder.removeEntry(name, { recursive: true })
    } catch (failure) {
      if (Date.now() > end) throw failure
      await pause(50)
    }
  }
}

async function deleteFiles(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  await Promise.all(names.map(name => deleteWhenFree(folder, name)))
}

function deleteCookies(): void {
  for (const cookie of document.cookie.split('; ')) {
    // biome-ignore lint/suspicious/noDocumentCookie: the asynchronous cookie interface is missing in older browsers.
    document.cookie = `${cookie.split('=')[0]}=; path=/; max-age=0`
  }
}

async function unregisterWorkers(): Promise<void> {
  const registrations = await navigator.serviceWorker.getRegistrations()
  await Promise.all(registrations.map(registration => registration.unregister()))
}

/** The removal has not begun. */
export class OpenElsewhere extends Error {}

export const PWAUtils = {
  /**
   * Removes the installed browser app and all its data, from a page that has none of it open. Ends at the first step
   * that fails.
   * The records go before the queue, or some would stay and never be sent; the app's files last, so that it can try
   * again.
   */
  async uninstall(databaseNames: readonly string[]): Promise<void> {
    const workers = navigator.serviceWorker
    const isElsewhere = await hasOtherWindows(workers, (await workers.getRegistration())?.active)
    // Somebody may be at work there while nobody can tell.
    if (isElsewhere !== false) throw new OpenElsewhere('The app is open in another window, or may be')
    // Should the page die from here on, the next start must not take the device for one that has its records.
    localStorage.removeItem('initialSyncStatus')
    await deleteFiles()
    await Promise.all(databaseNames.map(deleteDatabase))
    await deleteCaches()
    sessionStorage.clear()
    localStorage.clear()
    deleteCookies()
    await unregisterWorkers()
  },
}
