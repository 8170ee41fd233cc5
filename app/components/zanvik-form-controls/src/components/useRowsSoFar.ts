import { useContext, useEffect, useState } from 'react'
import { RefusalContext } from './formContext'

/** The lines that an upright tablet shows at once. */
const SCREENFUL = 24

/** The number of rows once a screenful is added to the first `drawn`. */
function withScreenful<Row>(rows: readonly Row[], drawn: number, linesOf: (row: Row) => number): number {
  let lines = 0
  let count = drawn
  for (const row of rows.slice(drawn)) {
    if (lines >= SCREENFUL) break
    lines += linesOf(row)
    count++
  }
  return count
}

/**
 * A long form comes a screenful at a time, one with each frame: its beginning can be read and filled in at once. After
 * a refused save all is there, so that what is wrong can take the focus.
 * @param areWanted All of them at once.
 */
export function useRowsSoFar<Row>(
  rows: readonly Row[],
  linesOf: (row: Row) => number,
  areWanted: boolean,
): readonly Row[] {
  const [drawn, setDrawn] = useState(() => withScreenful(rows, 0, linesOf))
  const isRefused = useContext(RefusalContext) !== undefined
  const next = withScreenful(rows, drawn, linesOf)
  useEffect(() => {
    if (next === drawn) return
    const frame = requestAnimationFrame(() => setDrawn(next))
    return () => cancelAnimationFrame(frame)
  }, [drawn, next])
  return isRefused || areWanted ? rows : rows.slice(0, drawn)
}
