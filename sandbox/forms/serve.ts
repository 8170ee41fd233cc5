import { Hono } from 'hono'
import { serveBuiltPage } from '../builtPage'

const entries = (...names: string[]) => ({ results: names.map((name, index) => ({ id: index + 11, name, uuid: `entry-${index}` })) })

/** Serves a page of forms with the answers that they ask of a server: documents, locations and providers. */
export function serveForms(folder = 'sandbox/forms') {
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
  return serveBuiltPage(folder, app)
}
