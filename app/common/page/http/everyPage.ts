import type { Results } from '../../records/common'

/** A part of a list; a link to the next one says that there is more. */
export interface ListPage<T> extends Results<T> {
  readonly links?: readonly { readonly rel: string }[]
}

/** A whole list, of which the server hands out so many records at a time. */
export async function everyPage<T>(
  read: (startIndex: number) => Promise<ListPage<T>>,
  startIndex = 0,
): Promise<readonly T[]> {
  const { results, links } = await read(startIndex)
  const hasMore = results.length > 0 && links?.some(({ rel }) => rel === 'next')
  return hasMore ? [...results, ...(await everyPage(read, startIndex + results.length))] : results
}
