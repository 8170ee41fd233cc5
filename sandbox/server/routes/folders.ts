import { join } from 'node:path'
import type { Request, Routes } from '../http/answers'
import { fileAt, sent } from '../http/files'

const tabletPages = '/android_asset/www/'
const shellFolder = join(import.meta.dirname, '../tabletPage')
const below = (address: string, request: Request) => request.req.path.slice(address.length)

/** Serves folders below their addresses. */
export const folderRoutes = (folders: Readonly<Record<string, string>>): Routes =>
  Object.fromEntries(
    Object.entries(folders).map(([address, folder]) => [
      `GET ${address}*`,
      request => {
        const file = fileAt(folder, below(address, request))
        return file && sent(file)
      },
    ]),
  )

/** Puts the shell's script first into a page and lets the page's own wait for it. */
const underShell = (page: string): string =>
  page.replaceAll('<script defer', '<script type="text/x-waiting"').replace('<head>', `<head><script src="${tabletPages}shell/shell.js"></script>`)

/** Serves the pages that are packaged for the tablet, as its shell would show them. */
export const tabletRoutes = (folder: string): Routes => ({
  [`GET ${tabletPages}shell/*`]: request => {
    const file = fileAt(shellFolder, below(`${tabletPages}shell/`, request))
    return file && new Response(file.content, { headers: { 'Content-Type': file.type, 'Service-Worker-Allowed': tabletPages } })
  },
  [`GET ${tabletPages}*`]: request => {
    const file = fileAt(folder, below(tabletPages, request))
    return file?.type.startsWith('text/html') ? request.html(underShell(file.content.toString())) : file && sent(file)
  },
})
