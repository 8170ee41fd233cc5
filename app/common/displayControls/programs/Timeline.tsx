import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Enrolment } from '../../domain/programs/enrolment'
import './programs.css'
import { type TimelinePoint, timelinePoints } from './timelineModel'

/** Written into the drawing, because a print has none of the page's styles. */
const FILLS = ['#0b655b', '#34566b', '#7a4f01', '#5b4a85']
const HEIGHT = 60
/** For a print, which is drawn where nothing has a width. */
const PAPER_WIDTH = 640
const ARROW_ROOM = 15
/** What a date below the axis takes. */
const DATE_ROOM = 70

function useWidth() {
  const ref = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(PAPER_WIDTH)
  useLayoutEffect(() => {
    // Told before the first paint, and not at all while it is out of sight.
    const observer = new ResizeObserver(([entry]) =>
      flushSync(() => setWidth(before => entry?.contentRect.width || before)),
    )
    if (ref.current) observer.observe(ref.current)
    return () => observer.disconnect()
  }, [])
  return { ref, width }
}

const textOf = ({ dateLabel, state }: TimelinePoint) => `${dateLabel} | ${state}`

/** It stands at its bar, as far as the width allows. */
function Tooltip({ point, width }: { point: TimelinePoint; width: number }) {
  const translate = `min(0px, calc(${width - point.x}px - 100%))`
  return (
    <span role="tooltip" style={{ left: point.x, translate }}>
      {textOf(point)}
    </span>
  )
}

/** The states of an enrolment as bars on a time axis. Each covers the rest of the one before it, dates included. */
export function Timeline({ program }: { program: Enrolment }) {
  const { ref, width } = useWidth()
  const [toldKey, setTold] = useState<string>()
  const xMax = width - ARROW_ROOM
  const points = timelinePoints(program, xMax)
  const [told, last] = [points.find(({ key }) => key === toldKey), points.at(-1)]
  const telling = ({ key }: TimelinePoint) => ({
    onPointerEnter: () => setTold(key),
    // A finger leaves as soon as it is lifted; what it has opened stays until the focus goes.
    onPointerLeave: ({ pointerType }: PointerEvent) => pointerType !== 'touch' && setTold(undefined),
  })
  /** Below its state, or as far before it as the drawing ends. */
  const dateFrom = ({ x }: TimelinePoint) => Math.min(0, width - DATE_ROOM - x)
  const fillOf = (point: TimelinePoint) => FILLS[points.indexOf(point) % FILLS.length]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the drawing's name says all that the tooltip does.
    <div className="timeline" ref={ref} tabIndex={-1} onBlur={() => setTold(undefined)}>
      {told && <Tooltip point={told} width={width} />}
      {last && (
        <svg
          viewBox={`0 0 ${width} ${HEIGHT}`}
          width="100%"
          fontSize={13}
          role="img"
          aria-label={points.map(textOf).join(',')}
        >
          {points.map(point => (
            <g key={point.key} transform={`translate(${point.x})`}>
              <g {...telling(point)}>
                <rect y={5} width={xMax - point.x} height={23} fill={fillOf(point)} />
                <text x={6} y={21.1} fill="#fff">
                  {point.state}
                </text>
              </g>
              <rect x={dateFrom(point) - 4} y={30} width={xMax} height={30} fill="#fff" />
              <line y1={0} y2={40} stroke="#14252c" />
              <text x={dateFrom(point)} y={53} fill="#14252c">
                {point.dateLabel}
              </text>
            </g>
          ))}
          {!program.dateCompleted && (
            <polygon points={`${xMax},5 ${xMax + 12},16.5 ${xMax - 1},28`} fill={fillOf(last)} {...telling(last)} />
          )}
        </svg>
      )}
    </div>
  )
}
