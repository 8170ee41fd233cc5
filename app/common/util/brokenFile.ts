const textOf = (reason: unknown) => (reason instanceof Error ? reason.message : String(reason))

/** Unlike a proxy's text, what was meant to be a file of ours begins as one. */
export const BEGINS_AS_RECORD = /^\s*\{/

/** A file that the hospital supplies and that cannot be used. Its text is for whoever must mend it. */
export class BrokenFile extends Error {
  override readonly name = 'BrokenFile'

  /** @param file Its path in the configuration, such as "clinical/app.json". */
  constructor(reason: unknown, file: string) {
    super(`${textOf(reason)}, in ${file}`)
  }

  override toString(): string {
    return `Incorrect Configuration:  ${this.message}`
  }
}

/**
 * What a JSON file holds. One that is no JSON arrives as text, and reading it once more tells what is wrong with it.
 */
export function recordIn<T extends object>(content: unknown, file: string): T {
  try {
    const record = typeof content === 'string' ? JSON.parse(content) : content
    if (typeof record !== 'object' || record === null) throw new TypeError('A record or a list is expected')
    return record
  } catch (failure) {
    throw new BrokenFile(failure, file)
  }
}
