/*
 * Builds the server calls of a form around one HTTP service and one patient. Reads and uploads
 * pass through the same address step and send credentials, and both reject when the answer is
 * unusable; document addresses are only put together, without a request.
 */
import type { FormAccess, FormServices } from '../contracts'
import { withoutMark } from './media'

const UPLOAD = '/openmrs/ws/rest/v1/zanvikcore/visitDocument/uploadDocument'
const JSON_HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' }

type Requests = Pick<FormAccess, 'get' | 'uploadFile' | 'documentUrl'>

/** What controls ask of the server. Pages may be local files, so every address names the server itself. */
export function formRequests(services: Pick<FormServices, 'http' | 'constants'>, patientUuid: string | undefined): Requests {
  // Only paths with a leading slash get the host in front; anything else goes out unchanged.
  const address = (path: string) => (path.startsWith('/') ? services.constants.hostURL + path : path)
  return {
    async get<T>(url: string) {
      const { data } = await services.http.get<T>(address(url), { headers: { Accept: 'application/json' }, withCredentials: true })
      if (typeof data !== 'object') throw new Error(`${url} did not answer with a record`)
      return data
    },
    async uploadFile(file, fileType) {
      const [mediaType = '', content = ''] = file.split(';base64')
      // The format is what follows the slash of the media type: "data:image/png" gives "png". An
      // empty file type is sent as "file".
      const body = { content, format: mediaType.split('/')[1], patientUuid, fileType: fileType || 'file' }
      const { data } = await services.http.post<{ url?: string }>(address(UPLOAD), body, { headers: JSON_HEADERS, withCredentials: true })
      // Rejecting here keeps a caller from storing an undefined address as the value.
      if (!data?.url) throw new Error('The server did not say where it keeps the file')
      return data.url
    },
    documentUrl: value => address(`/document_images/${withoutMark(value)}`),
  }
}
