import type { Constants } from '../../util/constants/constants'

export type FilePlace = Pick<Constants, 'hostURL' | 'documentsPath'>

/** Address of the small form of a stored picture. */
export const thumbnailOf = (path: string) => path.replace(/\.([^.]*)$/, '_thumbnail.$1')

/** The value of an observation comes from outside, and must not lead out of the server's documents. */
const encoded = (path: string) =>
  path
    .split('/')
    .filter(step => step !== '..')
    .map(encodeURIComponent)
    .join('/')

/** Where the server shows a stored file. Packaged pages are local files, so the address names the server. */
export const documentUrl = ({ hostURL, documentsPath }: FilePlace, path: string) =>
  `${hostURL}${documentsPath}/${encoded(path)}`

export const thumbnailUrl = (place: FilePlace, path: string) => documentUrl(place, thumbnailOf(path))

/** A report that the laboratory has uploaded. */
export const reportUrl = (place: Pick<Constants, 'hostURL' | 'labResultUploadedFileNameUrl'>, name: string) =>
  `${place.hostURL}${place.labResultUploadedFileNameUrl}${encoded(name)}`
