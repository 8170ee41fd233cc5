import { packedTexts } from '../../i18n/mergeLocaleFilesService'
import type { Http, HttpAnswer, RequestOptions } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'
import { CONFIGURATION, isPicture } from '../../util/layoutFiles'

interface Services {
  readonly constants: Pick<Constants, 'hostURL'>
  readonly http: Pick<Http, 'get'>
}

function pictureOf(dataAddress: string): Blob {
  const [, type, content = ''] = /^data:(.*?);base64,(.*)$/.exec(dataAddress) ?? []
  return new Blob([Uint8Array.from(atob(content), letter => letter.charCodeAt(0))], { type })
}

/**
 * Brings layouts and the files that they name. An address inside the configuration means the same file wherever the
 * page lies: the one packed with a tablet's pages, or else the server's, which the browser app's worker keeps.
 */
export class LayoutFiles {
  constructor(private readonly services: Services) {}

  async get<T>(address: string, options?: RequestOptions): Promise<HttpAnswer<T>> {
    const { constants, http } = this.services
    const { origin, pathname } = new URL(address, document.baseURI)
    const [, path] = pathname.split(CONFIGURATION)
    if (!path || origin !== new URL(document.baseURI).origin) return http.get<T>(address, options)
    const packed = packedTexts?.layouts?.[decodeURIComponent(path)]
    if (packed === undefined) return http.get<T>(constants.hostURL + CONFIGURATION + path, options)
    return { data: (isPicture(path) ? pictureOf(packed) : packed) as T, status: 200, header: () => null }
  }
}
