import type { KeyboardEvent } from 'react'

/** For the input beside several choices: while it is empty, one of these keys takes the last choice back. */
export const removeLastOn =
  <T>(keys: readonly string[], chosen: readonly T[], onChange: (chosen: readonly T[]) => void) =>
  ({ key, currentTarget }: KeyboardEvent<HTMLInputElement>) => {
    if (keys.includes(key) && currentTarget.value === '' && chosen.length > 0) onChange(chosen.slice(0, -1))
  }
