/** The same function, with no more than so many of its calls carried out at a time, in the order they came. */
export function fewAtATime<A extends readonly unknown[], T>(
  width: number,
  work: (...args: A) => Promise<T>,
): (...args: A) => Promise<T> {
  const waiting: (() => void)[] = []
  let free = width
  return async (...args) => {
    if (free > 0) free--
    else await new Promise<void>(begin => waiting.push(begin))
    try {
      return await work(...args)
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free++
    }
  }
}
