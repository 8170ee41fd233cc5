import { type ComponentProps, useState } from 'react'

type Value = string | number | null | undefined

interface DateFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: Value
  onChange?: (day: string, input: HTMLInputElement) => void
}

/** No record is older. What lies before is a year of which not all digits are typed. */
const EARLIEST = '1900-01-01'
const isWhole = (day: string) => day === '' || day >= EARLIEST
/** In years. */
const FAR_AHEAD = 10

/**
 * Two digits mean this century, unless that lies far beyond the last day that the field takes, or beyond today where it takes
 * any: 92 is no year of birth otherwise.
 */
function withCentury(day: string, latest: string | number | undefined): string {
  if (!day.startsWith('00')) return day
  const last = latest ? Number(String(latest).slice(0, 4)) : new Date().getFullYear()
  return `${2000 + Number(day.slice(2, 4)) > last + FAR_AHEAD ? 19 : 20}${day.slice(2)}`
}

/** A date input that holds a day, but not yet a whole one. */
export const isHalfTyped = ({ validity, value }: HTMLInputElement) => validity.badInput || !isWhole(value)

/**
 * What `Input` draws for a date. The browser takes the year 202 for a date on the way to 2026. Nobody else hears of it:
 * until the year is whole, the field counts as empty.
 */
export function DateField({ value, onChange, onBlur, onKeyDown, ...attributes }: DateFieldProps) {
  const [half, setHalf] = useState('')
  const [lacksPart, setLacksPart] = useState(false)
  const [earlier, setEarlier] = useState(value)
  if (earlier !== value) {
    setEarlier(value)
    if (value) {
      setHalf('')
      setLacksPart(false)
    }
  }
  const report = (day: string, input: HTMLInputElement) => {
    setHalf(isWhole(day) ? '' : day)
    setLacksPart(input.validity.badInput)
    onChange?.(isWhole(day) ? day : '', input)
  }
  const settle = (input: HTMLInputElement) => {
    if (half) input.value = withCentury(half, attributes.max)
    // The browser tells of no change when a first date is left without its year, nor when that part is erased.
    if (half || input.validity.badInput !== lacksPart) report(input.value, input)
  }
  return (
    <input
      {...attributes}
      min={attributes.min || EARLIEST}
      // Without a last date the year takes six digits.
      max={attributes.max || '9999-12-31'}
      type="date"
      value={(attributes.disabled ? '' : half) || (value ?? '')}
      onChange={({ target }) => report(target.value, target)}
      onBlur={event => {
        settle(event.target)
        onBlur?.(event)
      }}
      // It submits the form around the field, which nobody has left yet.
      onKeyDown={event => {
        if (event.key === 'Enter') settle(event.currentTarget)
        onKeyDown?.(event)
      }}
    />
  )
}
