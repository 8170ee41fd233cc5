import type { AddressInfo } from 'node:net'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createAdaptorServer } from '@hono/node-server'
import react from '@vitejs/plugin-react'
import { Hono } from 'hono'
import { build, type Rolldown } from 'vite'

const TYPES: Readonly<Record<string, string>> = { html: 'text/html', js: 'text/javascript', css: 'text/css' }

/** The page's files by their names, built as those of the app. */
async function buildPage(): Promise<ReadonlyMap<string, string | Uint8Array>> {
  const built = await build({
    root: fileURLToPath(new URL('.', import.meta.url)),
    configFile: false,
    logLevel: 'warn',
    plugins: [react()],
    build: { write: false, target: 'chrome109' },
  })
  const { output } = built as Rolldown.RolldownOutput
  return new Map(output.map(file => [file.fileName, file.type === 'chunk' ? file.code : file.source]))
}

const entries = (...names: string[]) => ({ results: names.map((name, index) => ({ id: index + 11, name, uuid: `entry-${index}` })) })

/** Serves the page with the answers that forms ask of a server: documents, locations and providers. */
export async function serveForms(port = 0) {
  const files = await buildPage()
  const documents = new Map<string, { readonly type: string; readonly bytes: ArrayBuffer }>()
  const app = new Hono()
  app.post('/openmrs/ws/rest/v1/zanvikcore/visitDocument/uploadDocument', async request => {
    const { content, format, fileType } = await request.req.json<{ content: string; format: string; fileType: string }>()
    const url = `100/${documents.size + 1}.${format}`
    const { buffer } = Uint8Array.from(Buffer.from(content.slice(1), 'base64'))
    documents.set(url, { type: `${fileType}/${format}`, bytes: buffer })
    return request.json({ url })
  })
  app.get('/document_images/*', request => {
    const document = documents.get(request.req.path.replace('/document_images/', ''))
    return document ? request.body(document.bytes, 200, { 'Content-Type': document.type }) : request.notFound()
  })
  app.get('/openmrs/ws/rest/v1/location', request => request.json(entries('Village Clinic', 'District Hospital', 'Rampur Health Post')))
  app.get('/openmrs/ws/rest/v1/provider', request => request.json(entries('Asha Karki', 'Bimal Thapa', 'Chandra Rai')))
  app.get('/*', request => {
    const name = request.req.path.slice(1) || 'index.html'
    const file = files.get(name)
    const type = TYPES[name.split('.').pop() ?? ''] ?? 'application/octet-stream'
    return file === undefined ? request.notFound() : request.body(file as string, 200, { 'Content-Type': type })
  })
  const server = createAdaptorServer({ fetch: app.fetch })
  await new Promise<void>(done => server.listen(port, '127.0.0.1', done))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    close: () => new Promise<unknown>(done => server.close(done)),
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const { address } = await serveForms(Number(process.argv[2] ?? 0))
  console.log(`Forms are shown at ${address}`)
}
