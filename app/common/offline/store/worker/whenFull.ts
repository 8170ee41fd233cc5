/**
 * SQLite's pool of files needs a little room to start. These take that need away, so that a full device can still be
 * read.
 */

const TRIAL_FILE = '.opfs-sahpool-sync-check-'
/** Each file of the pool begins with a header of this many bytes. */
const HEADER = 4096

/**
 * At each start the pool makes a file and removes it again, to see whether files are closed at once. They are, in every
 * browser that the app runs in. Here it is told so without a file. This holds for the store's worker only.
 */
export function spareTrialFile(): void {
  const folders = FileSystemDirectoryHandle.prototype
  const { getFileHandle, removeEntry } = folders
  const trial = { createSyncAccessHandle: async () => ({ close: () => undefined }) }
  Object.assign(folders, {
    async getFileHandle(name: string, options?: FileSystemGetFileOptions) {
      return name.startsWith(TRIAL_FILE) ? trial : getFileHandle.call(this, name, options)
    },
    async removeEntry(name: string, options?: FileSystemRemoveOptions) {
      if (!name.startsWith(TRIAL_FILE)) await removeEntry.call(this, name, options)
    },
  })
}

/**
 * A file that was made when there was no room left for its header holds nothing, and the pool would try to finish it at
 * each start.
 */
export async function removeUnfinishedFiles(directory: string): Promise<void> {
  const root = await navigator.storage.getDirectory()
  const pool = await (await root.getDirectoryHandle(directory)).getDirectoryHandle('.opaque')
  const unfinished: string[] = []
  for await (const [name, entry] of pool.entries())
    if (entry.kind === 'file' && (await entry.getFile()).size < HEADER) unfinished.push(name)
  for (const name of unfinished) await pool.removeEntry(name)
}
