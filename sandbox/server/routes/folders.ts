import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { getCookie, setCookie } from 'hono/cookie'
import { nativeScript } from '../../tablet/nativeScript'
import type { Request, Routes } from '../http/answers'
import { fileAt, sent } from '../http/files'

const tabletPages = '/android_asset/www/'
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

const read = (path: string) => () => readFileSync(join(import.meta.dirname, '..', path), 'utf8')

/** What the shell brings into each page, in this order, and the worker that carries the page's requests. */
const shellScripts = { 'shell.js': read('tabletPage/shell.js'), 'nativeObjects.js': nativeScript }
const shellFiles: Readonly<Record<string, () => string>> = {
  ...shellScripts,
  'worker.js': read('tabletPage/worker.js'),
}

/**
 * Puts the shell's scripts first into a page and lets the page's own wait for them, loading meanwhile as on a tablet.
 */
function underShell(page: string): string {
  const first = Object.keys(shellScripts).map(name => `<script src="${tabletPages}shell/${name}"></script>`)
  const waiting = page.replace(
    /<script defer src="([^"]+)"/g,
    '<link rel="preload" as="script" href="$1"><script type="text/x-waiting" src="$1"',
  )
  return waiting.replace('<head>', `<head>${first.join('')}`)
}

/** The tablets' databases last as long as this process. */
const thisRun = randomUUID()

/**
 * A tablet of an earlier run has lost its databases. It forgets the rest as well and begins anew, as after its app's
 * data was cleared.
 */
function showPage(request: Request, page: string): Response {
  // Cookies are shared between ports, and each port has a tablet of its own.
  const name = `sandbox${new URL(request.req.url).port}`
  const lastRun = getCookie(request, name) ?? thisRun
  setCookie(request, name, thisRun, { httpOnly: true, maxAge: 365 * 24 * 60 * 60 })
  if (lastRun === thisRun) return request.html(underShell(page))
  request.header('Clear-Site-Data', '"storage"')
  return request.redirect(`${tabletPages}index.html`)
}

/** Serves the pages that are packaged for the tablet as its shell would show them, and answers their native calls. */
export const tabletRoutes = (folder: string): Routes => ({
  [`GET ${tabletPages}shell/:name`]: request => {
    const script = shellFiles[request.req.param('name') ?? '']
    return (
      script &&
      new Response(script(), {
        headers: { 'Content-Type': 'text/javascript; charset=utf-8', 'Service-Worker-Allowed': tabletPages },
      })
    )
  },
  'POST /native': async request => {
    const { handleNativeCall } = await import('../../tablet/calls')
    return handleNativeCall(...(await request.req.json<Parameters<typeof handleNativeCall>>()))
  },
  [`GET ${tabletPages}*`]: request => {
    const file = fileAt(folder, below(tabletPages, request))
    return file?.type.startsWith('text/html') ? showPage(request, file.content.toString()) : file && sent(file)
  },
})
