import { isPage } from './answers'
import { received } from './border'

/** Below it the server gives records. Elsewhere lie the hospital's files, whose members are its own. */
const RECORDS = '/openmrs/ws/'

export const isOfRecords = (address: string) => address.includes(RECORDS)

/** Decodes JSON whatever type the server gives it; text that is no JSON stays text. */
export function decode(text: unknown, address: string): unknown {
  if (typeof text !== 'string') return text
  try {
    const data: unknown = JSON.parse(text)
    return isOfRecords(address) ? received(data) : data
  } catch {
    return text
  }
}

/** A proxy may hand on the beginning of a record as if it were the whole. */
const isTorn = (decoded: unknown, text: unknown, address: string) =>
  typeof decoded === 'string' && decoded === text && isOfRecords(address) && /^\s*[[{]/.test(decoded)

/** What a request says of its answer. */
interface Wanted {
  readonly accepts?: (data: unknown) => boolean
  readonly asFile?: boolean
  readonly asText?: boolean
}

/** Whether somebody else than the server has answered, or only the beginning has come. */
export function isWrong(data: unknown, text: unknown, address: string, { accepts, asFile, asText }: Wanted): boolean {
  if (accepts) return isPage(data) || !accepts(data)
  return !asText && !asFile && (isPage(data) || isTorn(data, text, address))
}
