const keys = new WeakMap<object, number>()
let last = 0

/** Tells apart in a list what has no name of its own, such as the copies of one section. */
export function keyOf(item: object): number {
  if (!keys.has(item)) keys.set(item, ++last)
  return keys.get(item) as number
}
