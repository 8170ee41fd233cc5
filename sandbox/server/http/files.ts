import { existsSync, readFileSync, statSync } from 'node:fs'
import { join, resolve, sep } from 'node:path'
import { getMimeType } from 'hono/utils/mime'

interface ServedFile {
  readonly content: Buffer<ArrayBuffer>
  readonly type: string
}

/**
 * The file that an address names below a folder; a folder answers its index page. Addresses that lead out of the folder
 * have none.
 */
export function fileAt(folder: string, address: string): ServedFile | undefined {
  const root = resolve(folder)
  const named = join(root, decodeURIComponent(address))
  if (named !== root && !named.startsWith(root + sep)) return undefined
  const path = existsSync(named) && statSync(named).isDirectory() ? join(named, 'index.html') : named
  return existsSync(path)
    ? { content: readFileSync(path), type: getMimeType(path) ?? 'application/octet-stream' }
    : undefined
}

/** Web servers often say that files vary with the browser, and an app that keeps them must cope with it. */
export const sent = ({ content, type }: ServedFile): Response =>
  new Response(content, { headers: { 'Content-Type': type, Vary: 'Accept, User-Agent' } })
