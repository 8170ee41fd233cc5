/**
 * Like `Promise.all`, but a failure is passed on only when everything has ended, so that nothing goes on behind the
 * caller's back.
 */
export async function allEnded<T>(work: readonly Promise<T>[]): Promise<T[]> {
  await Promise.allSettled(work)
  return Promise.all(work)
}
