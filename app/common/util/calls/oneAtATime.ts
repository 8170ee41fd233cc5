/**
 * The same function, with its calls carried out one after another in the order they came. A failed call does not stop
 * the next.
 */
export function oneAtATime<A extends readonly unknown[], T>(
  work: (...args: A) => Promise<T>,
): (...args: A) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return (...args) => {
    const call = last.then(() => work(...args))
    last = call.catch(() => undefined)
    return call
  }
}
