/**
 * What markup and styles may load, and from where: a picture's address can carry a patient's name to whoever answers
 * there. The app's own requests stay free.
 */

/** Packaged files have no origin. */
function sourceOf(address: string): string {
  const { origin, protocol } = new URL(address, document.baseURI)
  return protocol === 'file:' ? protocol : origin
}

/** The page's own files, and its server, which a tablet has elsewhere. */
const places = (server: string) => [...new Set([sourceOf('/'), sourceOf(server || '/')])]

/** Not of an address that no browser can read either. */
export function isOwnFile(address: string, server: string): boolean {
  try {
    return places(server).includes(sourceOf(address))
  } catch {
    return false
  }
}

const ownSources = (server: string) => [...places(server), 'data:', 'blob:'].join(' ')

const contentFrom = (sources: string) =>
  `img-src ${sources}; media-src ${sources}; font-src ${sources}; style-src 'unsafe-inline' ${sources}`

export const metaWith = (policy: string) =>
  Object.assign(document.createElement('meta'), { httpEquiv: 'Content-Security-Policy', content: policy })

/** For the whole page, and the frames that it makes. */
export function limitContent(server: string): void {
  const sources = ownSources(server)
  document.head.append(metaWith(`${contentFrom(sources)}; frame-src ${sources}`))
}

/** For a document whose scripts may send nothing. */
export function silentPolicy(server: string): string {
  const sources = ownSources(server)
  return `default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' ${sources}; ${contentFrom(sources)}`
}
