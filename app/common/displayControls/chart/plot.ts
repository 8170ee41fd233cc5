/** Draws a chart with uPlot. This code is run only when a chart is shown. */

import uPlot from 'uplot'
import { pause } from '../../util/calls/pause'
import 'uplot/dist/uPlot.min.css'
import { type ChartSettings, rounded, strokeOf, ySpan } from './chartSettings'
import { touchGestures } from './touchGestures'

export interface Drawing {
  readonly width: number
  translate(text: string): string
  /** Hears of the place on the x axis that is pointed at, and how many pixels from the left it lies. */
  onPoint?(point: { readonly place: number; readonly left: number } | null): void
  onZoom?(isZoomed: boolean): void
}

const HEIGHT = 300
const FONT = '13px system-ui, sans-serif'
const INK = '#4c5f68'
const LINES = { stroke: '#e3eae9', width: 1 }
const TICKS = 10
const TICK_LABELS = 3

/** Some room beside the first and last points, and around a single one. */
function wholeRange({ xValues }: ChartSettings): [number, number] {
  const [first = 0, last = first] = [xValues[0], xValues.at(-1)]
  const room = (last - first) * 0.03 || 1
  return [first - room, last + room]
}

/** Ticks at equal distances over what is in sight, of which the first, the middle one and the last have a text. */
function xAxis({ xLabel, xText, xValues }: ChartSettings, { translate }: Drawing): uPlot.Axis {
  const splits = (_: uPlot, __: number, min: number, max: number) => {
    const [from, to] = [Math.max(min, xValues[0] ?? min), Math.min(max, xValues.at(-1) ?? max)]
    return from < to ? Array.from({ length: TICKS + 1 }, (_, tick) => from + ((to - from) * tick) / TICKS) : [from]
  }
  const hasText = (tick: number) => tick % (TICKS / (TICK_LABELS - 1)) === 0
  const values = (_: uPlot, ticks: number[]) => ticks.map((value, tick) => (hasText(tick) ? xText(value) : ''))
  return { label: translate(xLabel), splits, values, size: 32, grid: { show: false } }
}

const yAxis = ({ axis, label }: ChartSettings['axes'][number]): uPlot.Axis => ({
  scale: axis,
  label,
  side: axis === 'y' ? 3 : 1,
  space: 55,
  values: (_, ticks) => ticks.map(rounded),
  grid: { ...LINES, show: axis === 'y' },
})

const yScale = (limits: ChartSettings['limits']): uPlot.Scale => ({
  range: (_, min, max) => uPlot.rangeNum(...ySpan(min, max, limits), 0.1, true),
})

/** The limits of the normal range, and the names of the reference lines at their ends. */
function drawMarks(plot: uPlot, { limits, series, xValues }: ChartSettings, { translate }: Drawing): void {
  const { ctx: pen, bbox: area } = plot
  const scale = uPlot.pxRatio
  pen.save()
  Object.assign(pen, {
    font: `${12 * scale}px system-ui`,
    textAlign: 'right',
    textBaseline: 'bottom',
    lineWidth: scale,
  })
  Object.assign(pen, { strokeStyle: '#b0241c', fillStyle: '#b0241c' })
  pen.setLineDash([6 * scale, 4 * scale])
  for (const { text, value } of limits) {
    const y = plot.valToPos(value, 'y', true)
    pen.stroke(new Path2D(`M${area.left} ${y}h${area.width}`))
    pen.fillText(translate(text), area.left + area.width, y - 2 * scale)
  }
  Object.assign(pen, { fillStyle: INK, textAlign: 'left', textBaseline: 'middle' })
  const end = plot.scales.x?.max ?? 0
  for (const { name, values } of series.filter(line => line.isReference)) {
    const last = values.findLast((value, place) => value !== null && (xValues[place] ?? 0) <= end)
    if (typeof last === 'number') pen.fillText(name, area.left + area.width + 4 * scale, plot.valToPos(last, 'y', true))
  }
  pen.restore()
}

function linesOf({ series }: ChartSettings): uPlot.Series[] {
  return series.map((line, place) => {
    const { colour, dash } = strokeOf(line, place)
    return {
      scale: line.axis,
      stroke: colour,
      dash: dash.map(length => length * uPlot.pxRatio),
      width: line.isReference ? 1.5 : 2,
      spanGaps: true,
      points: { show: !line.isReference, size: 10, fill: colour },
    }
  })
}

function hooksOf(settings: ChartSettings, drawing: Drawing): uPlot.Hooks.Arrays {
  const [first, last] = wholeRange(settings)
  const point = (plot: uPlot) => {
    const place = plot.cursor.idx ?? null
    const left = place === null ? 0 : plot.valToPos(settings.xValues[place] ?? 0, 'x') + plot.over.offsetLeft
    drawing.onPoint?.(place === null ? null : { place, left })
  }
  return {
    draw: [plot => drawMarks(plot, settings, drawing)],
    setCursor: [point],
    setScale: [({ scales }) => drawing.onZoom?.((scales.x?.min ?? first) > first || (scales.x?.max ?? last) < last)],
  }
}

export class Plot {
  private readonly plot: uPlot
  private readonly whole: [number, number]
  private readonly listening = new AbortController()
  private isTouched = false

  constructor(place: HTMLElement, settings: ChartSettings, drawing: Drawing) {
    this.whole = wholeRange(settings)
    const [min, max] = this.whole
    const axes = [xAxis(settings, drawing), ...settings.axes.map(yAxis)]
    // After a tap the browser may say that the mouse has left, which would take the values away again.
    const mouseleave: uPlot.Cursor.MouseListenerFactory = (_, __, hide) => event =>
      this.isTouched ? null : hide(event)
    const options: uPlot.Options = {
      width: drawing.width,
      height: HEIGHT,
      padding: [20, settings.axes.length > 1 ? 8 : 50, 0, 0],
      legend: { show: false },
      cursor: { y: false, bind: { dblclick: () => () => this.showAll(), mouseleave } },
      scales: {
        x: { time: false, min, max, range: (_, from, to) => [from, to] },
        y: yScale(settings.limits),
        y2: yScale([]),
      },
      axes: axes.map(axis => ({ stroke: INK, font: FONT, labelFont: FONT, labelSize: 22, ticks: LINES, ...axis })),
      series: [{}, ...linesOf(settings)],
      hooks: hooksOf(settings, drawing),
    }
    this.plot = new uPlot(options, [settings.xValues, ...settings.series.map(({ values }) => values)], place)
    touchGestures(this.plot, this.whole)
    this.followPointers()
  }

  /** The values that a finger has asked for stay until something else is pressed. */
  private followPointers(): void {
    const { over } = this.plot
    const note = ({ pointerType }: PointerEvent) => {
      this.isTouched = pointerType === 'touch'
    }
    const press = (event: PointerEvent) => {
      if (over.contains(event.target as Node)) note(event)
      else if (this.isTouched) this.plot.setCursor({ left: -10, top: -10 })
    }
    over.addEventListener('pointermove', note)
    document.addEventListener('pointerdown', press, { signal: this.listening.signal })
  }

  setWidth(width: number): void {
    if (width > 0 && width !== this.plot.width) this.plot.setSize({ width, height: HEIGHT })
  }

  showAll(): null {
    const [min, max] = this.whole
    this.plot.setScale('x', { min, max })
    return null
  }

  /** As a data address. */
  async picture(): Promise<string> {
    // It is drawn at the end of the task in which it was made.
    await pause()
    return this.plot.ctx.canvas.toDataURL()
  }

  destroy(): void {
    this.listening.abort()
    this.plot.destroy()
  }
}
