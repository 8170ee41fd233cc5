import type { FormAccess, FormServices } from '../../contracts'
import { withoutMark } from './media'

const UPLOAD = '/openmrs/ws/rest/v1/zanvikcore/visitDocument/uploadDocument'

/**
 * Milliseconds without progress after which a request is given up: an upload veils the page for as long as it lasts.
 */
const PATIENCE = 30_000
const READING = { headers: { Accept: 'application/json' }, patience: PATIENCE }
const SENDING = { ...READING, headers: { ...READING.headers, 'Content-Type': 'application/json' } }

type Requests = Pick<FormAccess, 'getResults' | 'uploadFile' | 'documentUrl'>

/** A saved value comes from outside, and must not lead out of the server's documents. */
const encoded = (path: string) =>
  path
    .split('/')
    .filter(step => step !== '..')
    .map(encodeURIComponent)
    .join('/')

/** What controls ask of the server. Pages may be local files, so every address names the server itself. */
export function formRequests(
  { http, constants }: Pick<FormServices, 'http' | 'constants'>,
  patientUuid: string | undefined,
): Requests {
  const address = (url: string) => (/^https?:\/\//i.test(url) ? url : `${constants.hostURL}/${url.replace(/^\/+/, '')}`)
  return {
    async getResults<T>(url: string) {
      const { data } = await http.get<{ results?: T[] } | null>(address(url), READING)
      if (!Array.isArray(data?.results)) throw new Error(`${url} did not answer with a list`)
      return data.results
    },
    async uploadFile(file, fileType) {
      // The server expects the comma that begins the content.
      const [mediaType = '', content = ''] = file.split(';base64')
      const body = { content, format: mediaType.split('/')[1], patientUuid, fileType: fileType || 'file' }
      const { data } = await http.post<{ url?: string } | null>(address(UPLOAD), body, SENDING)
      if (!data?.url) throw new Error('The server did not say where it keeps the file')
      return data.url
    },
    documentUrl: value => address(`/document_images/${encoded(withoutMark(value))}`),
  }
}
