import type { ComponentProps, ReactNode, WheelEvent } from 'react'
import { classNames } from './classNames'
import { useFieldLinks } from './Field'
import { type Option, optionKey } from './option'

type Native<Tag extends 'input' | 'textarea' | 'select'> = Omit<ComponentProps<Tag>, 'value' | 'onChange'>

/** A value that the wheel changes unseen would be a wrong record. */
const leaveToPage = (event: WheelEvent<HTMLInputElement>) => event.currentTarget.blur()

/** What a kind of input always needs. */
const kinds: Readonly<Record<string, Native<'input'>>> = {
  number: { inputMode: 'decimal', step: 'any', onWheel: leaveToPage },
  // Without a last date the year takes six digits.
  date: { max: '9999-12-31' },
  month: { max: '9999-12' },
}

interface InputProps extends Native<'input'> {
  value: string | number | null | undefined
  /** The text as the input gives it, empty while it holds no full value; the element tells more (`validity`). */
  onChange?: (value: string, input: HTMLInputElement) => void
}

/** One line of text, a number, date, time or month: all that native inputs can do, by their `type`. */
export function Input({ value, onChange, className, ...attributes }: InputProps) {
  const kind = kinds[attributes.type ?? 'text']
  return (
    <input
      {...useFieldLinks()}
      {...kind}
      {...attributes}
      className={classNames('input', attributes.type === 'number' && 'num', className)}
      value={value ?? ''}
      readOnly={attributes.readOnly ?? !onChange}
      onChange={event => onChange?.(event.target.value, event.target)}
    />
  )
}

interface TextAreaProps extends Native<'textarea'> {
  value: string | null | undefined
  onChange: (value: string) => void
}

/** Several lines of text; grows with them. */
export function TextArea({ value, onChange, className, ...attributes }: TextAreaProps) {
  return (
    <textarea
      rows={2}
      {...useFieldLinks()}
      {...attributes}
      className={classNames('input', className)}
      value={value ?? ''}
      onChange={event => onChange(event.target.value)}
    />
  )
}

interface SelectProps<T> extends Native<'select'> {
  options: readonly Option<T>[]
  value: T | null | undefined
  onChange: (value: T | null) => void
  /** Label of the choice that stands for nothing; without it, what is chosen cannot be taken back. */
  empty?: string
}

/** A short list that opens as the device shows such lists. */
export function Select<T>({ options, value, onChange, empty, className, ...attributes }: SelectProps<T>) {
  const chosen = options.findIndex(option => option.value === value)
  return (
    <select
      {...useFieldLinks()}
      {...attributes}
      className={classNames('input', className)}
      value={chosen < 0 ? '' : chosen}
      onChange={event =>
        onChange(event.target.value === '' ? null : (options[Number(event.target.value)]?.value ?? null))
      }
    >
      {/* Without this entry the first option would seem chosen. */}
      {(empty !== undefined || chosen < 0) && (
        <option value="" disabled={empty === undefined} hidden={empty === undefined}>
          {empty}
        </option>
      )}
      {options.map((option, index) => (
        <option key={optionKey(option, index)} value={index} disabled={option.disabled}>
          {option.note ? `${option.label} ${option.note}` : option.label}
        </option>
      ))}
    </select>
  )
}

interface CheckProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'checked'> {
  checked: boolean
  onChange: (checked: boolean) => void
  children: ReactNode
}

/** One thing that is so or not, with its words beside it. */
export function Check({ checked, onChange, children, className, ...attributes }: CheckProps) {
  return (
    <label className={classNames('check', className)}>
      <input {...attributes} type="checkbox" checked={checked} onChange={event => onChange(event.target.checked)} />
      <span>{children}</span>
    </label>
  )
}
