import { type ReactNode, useState } from 'react'

/** Keeps what is entered, as a screen would. */
export function Held<T>({ first, children }: { first: T; children: (value: T, set: (value: T) => void) => ReactNode }) {
  const [value, setValue] = useState(first)
  return children(value, setValue)
}
