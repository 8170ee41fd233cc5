/**
 * The same function, but a call that comes while one with equal arguments is under way gets that one's answer instead
 * of starting another.
 */
export function shareCall<A extends readonly unknown[], T>(
  work: (...args: A) => Promise<T>,
): (...args: A) => Promise<T> {
  const underWay = new Map<string, Promise<T>>()
  return (...args) => {
    const key = JSON.stringify(args)
    const running = underWay.get(key)
    if (running) return running
    const call = work(...args).finally(() => underWay.delete(key))
    underWay.set(key, call)
    return call
  }
}
