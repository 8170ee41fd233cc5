import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Hono } from 'hono'
import { serveBuiltPage } from '../builtPage'
import { handleNativeCall } from '../tablet/calls'

const shell = join(import.meta.dirname, '../tablet/pageScript.js')

/** Serves a page that opens the store in both its forms, as the browser app and the tablet do. */
export function serveStore() {
  const app = new Hono()
  app.get('/tablet.js', request => request.body(readFileSync(shell), 200, { 'Content-Type': 'text/javascript' }))
  app.post('/native', async request => request.json(await handleNativeCall(...(await request.req.json<Parameters<typeof handleNativeCall>>()))))
  return serveBuiltPage(import.meta.dirname, app)
}
