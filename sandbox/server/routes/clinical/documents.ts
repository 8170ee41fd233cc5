import { randomUUID } from 'node:crypto'
import { Refusal, type Routes } from '../../http/answers'
import { core } from '../../http/paths'

interface Upload {
  /** Base64 text; a comma may stand before it. */
  readonly content?: string
  readonly format?: string
  readonly patientUuid?: string
  readonly fileType?: string
}

const mimeTypes: Readonly<Record<string, string>> = {
  pdf: 'application/pdf',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  mp4: 'video/mp4',
  webm: 'video/webm',
}

/** Pictures, videos and papers of patients. */
export const documentRoutes = (): Routes => {
  const files = new Map<string, { readonly content: Uint8Array<ArrayBuffer>; readonly type: string }>()
  return {
    [`POST ${core}/visitDocument/uploadDocument`]: async request => {
      const { content = '', format = '', patientUuid = 'none', fileType = 'file' } = await request.req.json<Upload>()
      if (!/^[a-z0-9][a-z0-9+-]{1,19}$/i.test(format))
        throw new Refusal(400, `Files of the format ${format} are not taken`)
      const url = `100/${patientUuid.slice(0, 8)}-${fileType}-${randomUUID()}.${format}`
      const type = mimeTypes[format.toLowerCase()] ?? 'application/octet-stream'
      files.set(`/document_images/${url}`, {
        content: new Uint8Array(Buffer.from(content.replace(/^,/, ''), 'base64')),
        type,
      })
      return { url }
    },
    'GET /document_images/*': request => {
      // A picture is its own small form here; like the real server, this one has none of papers and videos.
      const picture = files.get(request.req.path.replace(/_thumbnail(\.\w+)$/, '$1'))
      const file = picture?.type.startsWith('image/') ? picture : files.get(request.req.path)
      return file && request.body(file.content, 200, { 'Content-Type': file.type })
    },
  }
}
