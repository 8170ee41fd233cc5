import { observer } from 'mobx-react-lite'
import { type FocusEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { passingTime } from '../../page/passingTime'
import { isHalfTyped } from '../../ui/DateField'
import { Input } from '../../ui/inputs'
import { DateTimePicker } from '../../uiHelper/pickers/DateTimePicker'
import { MonthYearPicker } from '../../uiHelper/pickers/MonthYearPicker'
import { DateUtil, type DateValue as Moment } from '../../util/dates/dateUtil'
import type { SavedNode } from '../tree/treeNode'
import { INVALID_DATE, INVALID_DATETIME } from '../tree/values'
import { type ValueProps, writeTo } from './valueProps'

const inputsIn = (element: HTMLElement | null) => [...(element?.querySelectorAll('input') ?? [])]

/**
 * A date input that is half filled in has no value, and tells of no change while it stays so. Unless the node knows,
 * a save would take it for empty and void what was saved.
 */
const HalfTyped = observer(function HalfTyped(props: { node: SavedNode; marker: string; children: ReactNode }) {
  const { node, marker, children } = props
  const frame = useRef<HTMLDivElement>(null)
  const isEmpty = !node.value
  const look = (event: KeyboardEvent | FocusEvent) => {
    const inputs = inputsIn(frame.current)
    const isErasing = 'key' in event && (event.key === 'Backspace' || event.key === 'Delete')
    if (inputs.some(isHalfTyped)) node.value ||= marker
    else if (isErasing && inputs.every(({ value }) => !value)) node.value = ''
  }
  // What a rule has cleared must not stay in sight.
  useEffect(() => {
    if (isEmpty && node.disabled) for (const input of inputsIn(frame.current)) input.value = ''
  }, [isEmpty, node.disabled])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to the inputs inside
    <div ref={frame} onKeyUp={look} onBlur={look}>
      {children}
    </div>
  )
})

/** A saved date may come with a time, or as a number. One that is being typed stays as the input gave it. */
function asDay(value: unknown): string {
  if (typeof value === 'string' && /^\d{4,}-\d\d-\d\d$/.test(value)) return value
  const date = DateUtil.parse(value as Moment)
  return date && !DateUtil.isInvalid(date) ? (DateUtil.getDateWithoutTime(date) ?? '') : ''
}

export const DateValue = observer(function DateValue({ node, className, handleEntered }: ValueProps) {
  const latest = node.conceptUIConfig.allowFutureDates ? {} : { max: asDay(passingTime()) }
  return (
    <HalfTyped node={node} marker={INVALID_DATE}>
      <Input
        type="date"
        {...latest}
        className={className}
        disabled={node.disabled}
        value={asDay(node.value)}
        onChange={(day, input) => {
          node.value = isHalfTyped(input) ? INVALID_DATE : day
          handleEntered()
        }}
      />
    </HalfTyped>
  )
})

const pickerAttributes = ({ node, isIllegal, handleTyped }: ValueProps) => ({
  model: node.value as string | undefined,
  onChange: writeTo(node, handleTyped),
  disabled: node.disabled,
  illegalValue: isIllegal,
})

export const DateTimeValue = observer((props: ValueProps) => (
  <HalfTyped node={props.node} marker={INVALID_DATETIME}>
    <DateTimePicker {...pickerAttributes(props)} allowFutureDates={props.node.conceptUIConfig.allowFutureDates} />
  </HalfTyped>
))

export const MonthValue = observer(function MonthValue(props: ValueProps) {
  const { minYear, maxYear } = props.node.conceptUIConfig
  return <MonthYearPicker {...pickerAttributes(props)} minYear={minYear} maxYear={maxYear} />
})
