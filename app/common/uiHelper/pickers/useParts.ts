import { useState } from 'react'

/**
 * Holds the parts that a person edits of one stored text. They are read again when another text comes from elsewhere,
 * but not when it is the one just written: half a value is a marker, from which nothing can be read.
 */
export function useParts<Parts>(
  model: string | null | undefined,
  read: (model: string | null | undefined) => Parts,
  write: (parts: Parts) => string,
  onChange: (model: string) => void,
): [Parts, (change: Partial<Parts>) => void] {
  const [held, setHeld] = useState(() => ({ model, parts: read(model) }))
  const known = held.model === model ? held : { model, parts: read(model) }
  if (known !== held) setHeld(known)
  const change = (changed: Partial<Parts>) => {
    const parts = { ...known.parts, ...changed }
    const written = write(parts)
    setHeld({ model: written, parts })
    onChange(written)
  }
  return [known.parts, change]
}
