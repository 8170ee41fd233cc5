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

async function deleteFiles(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  const names: string[] = []
  for await (const name of folder.keys()) names.push(name)
  await Promise.all(names.map(name => folder.removeEntry(name, { recursive: true })))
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

export const PWAUtils = {
  /** Removes the installed browser app and all its data. Ends at the first step that fails. */
  async uninstall(databaseNames: readonly string[]): Promise<void> {
    await deleteCaches()
    await Promise.all(databaseNames.map(deleteDatabase))
    await deleteFiles()
    sessionStorage.clear()
    localStorage.clear()
    deleteCookies()
    await unregisterWorkers()
  },
}
