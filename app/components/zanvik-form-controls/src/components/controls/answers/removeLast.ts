import type { KeyboardEvent } from 'react'

/**
 * For the input beside several choices: while it is empty, one of these keys takes the last choice back. A key that is
 * held down to clear the text takes none.
 */
export const removeLastOn =
  <T>(keys: readonly string[], chosen: readonly T[], onChange: (chosen: readonly T[]) => void) =>
  ({ key, repeat, currentTarget }: KeyboardEvent<HTMLInputElement>) => {
    if (keys.includes(key) && !repeat && currentTarget.value === '' && chosen.length > 0) onChange(chosen.slice(0, -1))
  }
