import { oneAtATime } from './oneAtATime'

/** The same function, with no more than so many of its calls carried out at a time. */
export function fewAtATime<A extends readonly unknown[], T>(
  width: number,
  work: (...args: A) => Promise<T>,
): (...args: A) => Promise<T> {
  const lanes = Array.from({ length: width }, () => oneAtATime(work))
  let calls = 0
  return (...args) => (lanes[calls++ % width] ?? work)(...args)
}
