import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { createAdaptorServer } from '@hono/node-server'
import { Hono } from 'hono'
import { bundle } from '../tools/buildSettings'

const TYPES: Readonly<Record<string, string>> = {
  html: 'text/html',
  js: 'text/javascript',
  css: 'text/css',
  wasm: 'application/wasm',
}

/** By folder: a page is built once, however often this process serves it. */
const built = new Map<string, ReturnType<typeof bundle>>()

function build(folder: string) {
  const output =
    built.get(folder) ?? bundle({ platform: 'browser', root: folder, outDir: join(folder, 'dist'), write: false })
  built.set(folder, output)
  return output
}

/**
 * Builds the page in a folder like those of the browser app, and serves it below the path; every other request goes to
 * `behind`.
 */
export async function serveBuiltPage(folder: string, behind: Pick<Hono, 'fetch'> = new Hono(), path = '/') {
  const output = await build(folder)
  const files = new Map(output.map(file => [path + file.fileName, file.type === 'chunk' ? file.code : file.source]))
  const server = createAdaptorServer({
    fetch: (request, connection) => {
      const name = new URL(request.url).pathname.replace(/\/$/, '/index.html')
      const file = files.get(name)
      if (file === undefined) return behind.fetch(request, connection)
      return new Response(file as string, {
        headers: { 'Content-Type': TYPES[name.split('.').pop() ?? ''] ?? 'application/octet-stream' },
      })
    },
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise<unknown>(done => {
        server.close(done)
        if ('closeAllConnections' in server) server.closeAllConnections()
      }),
  }
}
