const known = new Map<string, RegExp | null>()

/** The newest rules for patterns refuse some that older browsers have always read, such as "[0-9 ()+-]". */
const RULES = ['v', 'u', '']

function read(pattern: string): RegExp | null {
  for (const rules of RULES) {
    try {
      return new RegExp(`^(?:${pattern})$`, rules)
    } catch (failure) {
      if (!(failure instanceof SyntaxError)) throw failure
    }
  }
  return null
}

/** What a whole text must match to have a configured form; null for a pattern that can't be read. */
export function patternOf(pattern: string): RegExp | null {
  if (!known.has(pattern)) known.set(pattern, read(pattern))
  return known.get(pattern) ?? null
}
