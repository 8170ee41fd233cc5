import type { Http } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'RESTWS_V1'>
  readonly http: Pick<Http, 'post'>
}

const MARK = ';base64'

/** The server expects the comma before the content. */
const contentOf = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(MARK) + MARK.length)
const subtypeOf = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf('/') + 1, dataUrl.indexOf(MARK))
const extensionOf = (fileName = '') => fileName.slice(fileName.lastIndexOf('.') + 1)

/** Pictures, videos and papers of a patient. */
export class VisitDocumentService {
  constructor(private readonly services: Services) {}

  /** Takes a file as a data address, and answers where the server keeps it. */
  saveFile(file: string, patientUuid: string, encounterTypeName?: string, fileName?: string, fileType?: string) {
    const format = fileType === 'video' ? extensionOf(fileName) : subtypeOf(file)
    const body = { content: contentOf(file), format, patientUuid, encounterTypeName, fileType: fileType || 'file' }
    const headers = { Accept: 'application/json', 'Content-Type': 'application/json' }
    const url = `${this.services.constants.RESTWS_V1}/zanvikcore/visitDocument/uploadDocument`
    return this.services.http.post<{ readonly url: string }>(url, body, { headers })
  }
}
