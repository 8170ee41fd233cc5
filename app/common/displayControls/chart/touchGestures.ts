import type uPlot from 'uplot'

/** Two fingers magnify no further than this. */
const MOST_ZOOM = 500

/**
 * A finger on a chart shows the nearest values, and moves a chart that is magnified; two fingers magnify. Up and down
 * is left to the page.
 */
export function touchGestures(plot: uPlot, [first, last]: readonly [number, number]): void {
  const { over } = plot
  const placesOf = ({ touches }: TouchEvent) =>
    [...touches].slice(0, 2).map(({ clientX }) => clientX - over.getBoundingClientRect().left)
  /** The x values that the fingers were put on stay under them. */
  let held: number[] = []
  const hold = (event: TouchEvent) => {
    held = placesOf(event).map(left => plot.posToVal(left, 'x'))
  }
  const point = (event: TouchEvent) => {
    const [left, second] = placesOf(event)
    if (left !== undefined && second === undefined) plot.setCursor({ left, top: over.clientHeight / 2 })
  }
  const follow = (event: TouchEvent) => {
    const [[left = 0, secondLeft], [value = first, secondValue]] = [placesOf(event), held]
    const { min = first, max = last } = plot.scales.x ?? {}
    const isPinch = secondLeft !== undefined && secondValue !== undefined && secondLeft !== left
    const wanted = isPinch ? Math.abs((secondValue - value) / (secondLeft - left)) * over.clientWidth : max - min
    const span = Math.min(Math.max(wanted, (last - first) / MOST_ZOOM), last - first)
    const from = Math.min(Math.max(value - (left / over.clientWidth) * span, first), last - span)
    plot.setScale('x', span < last - first ? { min: from, max: from + span } : { min: first, max: last })
  }
  over.style.touchAction = 'pan-y'
  const listeners = { touchstart: [hold, point], touchmove: [follow, point], touchend: [hold] }
  for (const [name, all] of Object.entries(listeners))
    for (const listener of all) over.addEventListener(name, listener as EventListener, { passive: true })
}
