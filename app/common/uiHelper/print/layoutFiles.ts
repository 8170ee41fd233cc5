import { packedTexts } from '../../i18n/mergeLocaleFilesService'
import { isOwnFile } from '../../page/contentPolicy'
import { type Http, type HttpAnswer, HttpFailure, type RequestOptions } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'
import { CONFIGURATION, isLayoutFile, isPicture } from '../../util/layoutFiles'

interface Services {
  readonly constants: Pick<Constants, 'hostURL'>
  readonly http: Pick<Http, 'get'>
}

function pictureOf(dataAddress: string): Blob {
  const [, type, content = ''] = /^data:(.*?);base64,(.*)$/.exec(dataAddress) ?? []
  return new Blob([Uint8Array.from(atob(content), letter => letter.charCodeAt(0))], { type })
}

/** Servers read "//" as "/", and nothing of a step behind its semicolon. */
const RECORDS = /;|^\/+openmrs\//
/** Some servers take it for a slash, and a step upwards behind it for one. */
const ENCODED_SLASH = /%2f|%5c/i

/** A layout's scripts read every text that it is given: records and a tablet's other files are not for them. */
function isForLayouts({ pathname, protocol }: URL): boolean {
  if (ENCODED_SLASH.test(pathname)) return false
  const path = decodeURIComponent(pathname)
  return protocol === 'file:' ? path.includes(CONFIGURATION) || isLayoutFile(path) : !RECORDS.test(path)
}

/**
 * Brings layouts and the files that they name, but none from elsewhere: its address may hold what the sheet says of a
 * patient. One inside the configuration means the same file wherever the page lies: the one packed with a tablet's
 * pages, or else the server's, which the browser app's worker keeps.
 */
export class LayoutFiles {
  constructor(private readonly services: Services) {}

  async get<T>(address: string, options?: RequestOptions): Promise<HttpAnswer<T>> {
    const { constants, http } = this.services
    const file = new URL(address, document.baseURI)
    if (!isOwnFile(address, constants.hostURL) || (options?.asText && !isForLayouts(file)))
      throw new HttpFailure(404, null, address)
    const { origin, pathname } = file
    const [, path] = pathname.split(CONFIGURATION)
    if (!path || origin !== new URL(document.baseURI).origin) return http.get<T>(address, options)
    const packed = packedTexts?.layouts?.[decodeURIComponent(path)]
    if (packed === undefined) return http.get<T>(constants.hostURL + CONFIGURATION + path, options)
    return { data: (isPicture(path) ? pictureOf(packed) : packed) as T, status: 200, header: () => null }
  }
}
