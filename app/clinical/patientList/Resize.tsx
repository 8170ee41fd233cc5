import { type ReactNode, useEffect, useRef, useState } from 'react'

const TILE_AREA = 100 * 100
const TILE_LOAD_RATIO = 1 / 2

const tilesToLoad = () => Math.ceil(Math.ceil((window.innerWidth * window.innerHeight) / TILE_AREA) * TILE_LOAD_RATIO)

/** Draws as much of a long list as fills the window, and more whenever its end comes near. */
export function Resize<T>({ rows, children }: { rows: readonly T[]; children: (visible: readonly T[]) => ReactNode }) {
  const [count, setCount] = useState(tilesToLoad)
  const end = useRef<HTMLDivElement>(null)
  const hasMore = count < rows.length
  useEffect(() => {
    if (!hasMore || !end.current) return
    // On a busy page where the end was comes together with where it is now.
    const loadMore = (seen: IntersectionObserverEntry[]) =>
      seen.at(-1)?.isIntersecting && setCount(count + tilesToLoad())
    const watch = new IntersectionObserver(loadMore, { rootMargin: '300px' })
    watch.observe(end.current)
    return () => watch.disconnect()
  }, [count, hasMore])
  return (
    <div>
      {children(rows.slice(0, count))}
      <div ref={end} />
    </div>
  )
}
