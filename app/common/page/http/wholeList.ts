import { sameRecord } from '../../util/sameRecord'
import { isList, isRecord } from './answers'

interface Part {
  readonly results: readonly unknown[]
}

/** The server hands out so many records at a time. A link to the next ones says that there are more. */
export const isPart = (data: unknown): data is Part =>
  isRecord(data) &&
  isList(data.results) &&
  data.results.length > 0 &&
  isList(data.links) &&
  data.links.some(link => isRecord(link) && link.rel === 'next')

/** All the records of a list that begins with this part. */
export async function wholeList(first: Part, readFrom: (startIndex: number) => Promise<unknown>): Promise<Part> {
  const results = [...first.results]
  let part: unknown = first
  while (isPart(part)) {
    part = await readFrom(results.length)
    // A server that takes no notice of the number would go on for ever.
    if (!isRecord(part) || !isList(part.results) || sameRecord(part.results[0], results[0])) break
    results.push(...part.results)
  }
  return { results }
}
