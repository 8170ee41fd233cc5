import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './classNames'
import { DateField } from './DateField'
import { useFieldLinks } from './Field'
import { NumberField } from './numbers/NumberField'
import { isUnreadable } from './numbers/typedNumbers'
import { type Option, optionKey } from './option'
import { isSecond, isStray } from './singlePress'

type Native<Tag extends 'input' | 'textarea' | 'select'> = Omit<ComponentProps<Tag>, 'value' | 'onChange'>

/** What a kind of input always needs. */
const kinds: Readonly<Record<string, Native<'input'>>> = {
  month: { max: '9999-12' },
}

interface InputProps extends Native<'input'> {
  value: string | number | null | undefined
  /**
   * A date or time is empty while it is not whole (`isHalfTyped`). A number comes with a point as its decimal sign; what
   * is no number comes as it was typed (`isUnreadable`), and the form around it is refused.
   */
  onChange?: (value: string, input: HTMLInputElement) => void
}

/** One line of text, a number, date, time or month, by its `type`. */
export function Input({ value, onChange, className, ...attributes }: InputProps) {
  const shared = {
    ...useFieldLinks(),
    ...kinds[attributes.type ?? 'text'],
    ...attributes,
    className: classNames('input', className),
    readOnly: attributes.readOnly ?? !onChange,
  }
  if (attributes.type === 'number') return <NumberField {...shared} value={value} onChange={onChange} />
  if (attributes.type === 'date') return <DateField {...shared} value={value} onChange={onChange} />
  return <input {...shared} value={value ?? ''} onChange={event => onChange?.(event.target.value, event.target)} />
}

/** A number, null while the field is empty, or the text that was typed and is no number: that must stop a save. */
export type TypedNumber = number | string | null

interface NumberInputProps extends Omit<InputProps, 'type' | 'onChange'> {
  onChange: (value: TypedNumber) => void
}

/** For a model that holds a number. */
export function NumberInput({ onChange, ...attributes }: NumberInputProps) {
  const report = (text: string) => onChange(text === '' || isUnreadable(text) ? text || null : Number(text))
  return <Input {...attributes} type="number" onChange={report} />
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
  /** Ticking and unticking says no, so that its own presses all count. */
  takesNo?: boolean
  children?: ReactNode
}

/** One thing that is so or not, with its words beside it unless a field around it has them. */
export function Check({ checked, onChange, takesNo, children, className, ...attributes }: CheckProps) {
  const isIgnored = (press: MouseEvent, box: Element) => (takesNo ? isStray(press, box) : isSecond(press))
  return (
    <label className={classNames('check', className)}>
      <input
        {...attributes}
        type="checkbox"
        checked={checked}
        // React hears of the press itself, and shows again what holds when nothing comes of it.
        onChange={({ nativeEvent, target }) => isIgnored(nativeEvent as MouseEvent, target) || onChange(target.checked)}
      />
      {children && <span>{children}</span>}
    </label>
  )
}
