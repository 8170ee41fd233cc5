/*
 * Shows graph lines as a figure with a legend: a live canvas on screen, an image in a print. The
 * lines and the configuration become one settings object, on which the drawing, the tooltip and
 * the legend all rely. The drawing code is fetched when a chart first needs it, and a chart lasts
 * until its settings change or its view goes. In the live view the plot reports the place pointed
 * at and whether it is zoomed, and React state turns these into the tooltip and the button.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { fetchedCode } from '../../page/http/fetchedCode'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { usePrinting } from '../frame/printing'
import type { Uses } from '../frame/services'
import './chart.css'
import { type ChartConfig, type ChartSettings, chartSettings, pointText, type Series, strokeOf } from './chartSettings'
import type { GraphLineRecord } from './observationGraphLine'
import type { Drawing, Plot } from './plot'

/**
 * Used for the drawing and for the image element alike, so the layout does not scale the picture.
 */
const PRINTED_WIDTH = 700

interface Parts {
  settings: ChartSettings
  title?: string
}

/** Brings the drawing code, and keeps a chart in an element for as long as the view stands. */
function usePlot(settings: ChartSettings, make: (Kind: typeof Plot) => Promise<Plot>) {
  const { spinner } = useServices<Uses<'spinner'>>()
  // `make` is a new function at each render. As an effect event it can be called in its newest
  // form without being a dependency; otherwise each move of the tooltip would build another chart.
  const draw = useEffectEvent(make)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other settings need another chart.
  useEffect(() => {
    let isWanted = true
    // If the view goes before the code has arrived, nothing is drawn and the promise gives
    // undefined.
    const drawn = spinner.unseen(fetchedCode(import('./plot')).then(code => (isWanted ? draw(code.Plot) : undefined)))
    return () => {
      isWanted = false
      // Waits for the promise, so a plot still being made is destroyed too, and a printed one only
      // after its picture was read.
      void drawn.then(plot => plot?.destroy())
    }
  }, [settings, spinner])
}

/** A print gets markup only, and a canvas is none. */
function Picture({ settings, title }: Parts) {
  const translate = useTranslate()
  const [picture, setPicture] = useState<string>()
  usePlot(settings, async Kind => {
    // This element never enters the document and has no width to measure, hence the fixed one.
    const plot = new Kind(document.createElement('div'), settings, { width: PRINTED_WIDTH, translate })
    setPicture(await plot.picture())
    return plot
  })
  return picture && <img src={picture} alt={title ?? ''} width={PRINTED_WIDTH} />
}

type Point = Parameters<Required<Drawing>['onPoint']>[0]

function Tooltip({ settings, point, width }: Parts & { point: NonNullable<Point>; width: number }) {
  // Opens towards the roomier half. In a width of 600, a point at 400 gives `right: 212`, and one
  // at 200 gives `left: 212`.
  const side = point.left > width / 2 ? { right: width - point.left + 12 } : { left: point.left + 12 }
  // Null means that the line has no point here. The check below is against null, as a measured 0
  // must be shown.
  const valueIn = ({ values }: Series) => values[point.place] ?? null
  return (
    <div className="chart-tooltip" role="tooltip" style={side}>
      <strong>{settings.xText(settings.xValues[point.place] ?? 0)}</strong>
      {settings.series.map(
        line =>
          valueIn(line) !== null && (
            <div key={`${line.name} ${line.units}`}>
              {line.name} <strong>{pointText(valueIn(line) ?? 0)}</strong> {line.units}
            </div>
          ),
      )}
    </div>
  )
}

function Live({ settings, title }: Parts) {
  const translate = useTranslate()
  const area = useRef<HTMLDivElement>(null)
  const [plot, setPlot] = useState<Plot>()
  const [point, onPoint] = useState<Point>(null)
  const [isZoomed, onZoom] = useState(false)
  usePlot(settings, async Kind => {
    // The ref is filled by now: effects run after mounting, and `usePlot` skips the drawing once
    // the view is gone.
    const place = area.current as HTMLElement
    const made = new Kind(place, settings, { width: place.clientWidth, translate, onPoint, onZoom })
    setPlot(made)
    return made
  })
  useEffect(() => {
    if (!plot || !area.current) return
    // A hidden area reports a width of 0, which `setWidth` ignores.
    const watch = new ResizeObserver(([seen]) => plot.setWidth(Math.floor(seen?.contentRect.width ?? 0)))
    watch.observe(area.current)
    return () => watch.disconnect()
  }, [plot])
  return (
    <div className="chart-live">
      <div ref={area} className="chart-area" role="img" aria-label={title} />
      {point && <Tooltip settings={settings} point={point} width={area.current?.clientWidth ?? 0} />}
      {isZoomed && (
        <Button icon="fa-search-minus" onClick={() => plot?.showAll()}>
          {translate('CHART_SHOW_ALL_KEY')}
        </Button>
      )}
    </div>
  )
}

/** Reference lines have their names beside them. */
const Legend = ({ settings }: Parts) => (
  <figcaption>
    {settings.series.map((line, place) => {
      // `place` counts reference lines too, as the plot does. Filtering them out before the map
      // would shift the colours away from those drawn.
      const { colour, dash } = strokeOf(line, place)
      return (
        !line.isReference && (
          <span key={`${line.name} ${line.units}`}>
            <svg width="34" height="10" aria-hidden="true">
              <path d="M0 5h34" stroke={colour} strokeWidth="3" strokeDasharray={dash.join(' ')} />
            </svg>{' '}
            {line.units ? `${line.name} (${line.units})` : line.name}{' '}
          </span>
        )
      )
    })}
  </figcaption>
)

interface LineChartProps {
  config: ChartConfig
  /** Of two units at most. */
  lines: readonly GraphLineRecord[]
  /** Names the chart for those who cannot see it. */
  title?: string
}

/** Observations as lines, as wide as the place that it stands in. */
export function LineChart({ config, lines, title }: LineChartProps) {
  // A new `config` or `lines` object makes new settings, and these destroy and redraw the chart,
  // so callers should keep both stable. A third unit throws here, during rendering.
  const settings = useMemo(() => chartSettings(config, lines), [config, lines])
  // Two component types: a switch unmounts the one shown, which destroys its plot.
  const Chart = usePrinting() ? Picture : Live
  return (
    <figure className="line-chart">
      <Chart settings={settings} title={title} />
      <Legend settings={settings} />
    </figure>
  )
}
