import { useEffect, useState } from 'react'
import { useSurroundings } from '../formContext'

/** What the server lists at an address. Nothing without one, and until it answers. */
export function useServerSearch<T>(address: string | undefined, cache: boolean): readonly T[] | undefined {
  const { getResults } = useSurroundings()
  const [kept] = useState(() => new Map<string, readonly T[]>())
  const [found, setFound] = useState<readonly T[]>()
  useEffect(() => {
    if (address === undefined) return
    let isWanted = true
    const search = async () => {
      const results = kept.get(address) ?? (await getResults<T>(address))
      if (cache) kept.set(address, results)
      return results
    }
    const show = (results: readonly T[]) => isWanted && setFound(results)
    search().then(show, () => show([]))
    return () => {
      isWanted = false
      setFound(undefined)
    }
  }, [address, cache, getResults, kept])
  return found
}
