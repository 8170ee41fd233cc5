import { Hono } from 'hono'
import { serveBuiltPage } from '../builtPage'
import { handleNativeCall } from '../tablet/calls'

/** Serves a page that opens the store in both its forms, as the browser app and the tablet do. */
export function serveStore() {
  const shell = new Hono()
  shell.post('/native', async request =>
    request.json(await handleNativeCall(...(await request.req.json<Parameters<typeof handleNativeCall>>()))),
  )
  return serveBuiltPage(import.meta.dirname, shell)
}
