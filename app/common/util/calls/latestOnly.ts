/**
 * Hands an answer on only while no later call has been made, so that a slow old answer never replaces a newer one.
 * The returned call settles with its own request; the failure of an overtaken one is dropped like its answer.
 */
export function latestOnly<A extends readonly unknown[], T>(
  ask: (...args: A) => Promise<T>,
  use: (answer: T) => void,
): (...args: A) => Promise<void> {
  let latest = 0
  return async (...args) => {
    const call = ++latest
    try {
      const answer = await ask(...args)
      if (call === latest) use(answer)
    } catch (failure) {
      if (call === latest) throw failure
    }
  }
}
