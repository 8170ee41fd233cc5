import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../classNames'
import { asTyped, isUnreadable, readTyped } from './typedNumbers'

type Value = string | number | null | undefined

interface NumberFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: Value
  onChange?: (value: string, input: HTMLInputElement) => void
}

/** Whether a value is what its owner has made of a text. Of one that is no number an owner may keep nothing. */
function cameOf(typed: string, value: Value): boolean {
  const [read, held] = [readTyped(typed), asTyped(value)]
  if (read === value || (read === '' && held === '')) return true
  return isUnreadable(read) ? held === '' : read !== '' && held !== '' && Number(read) === Number(value)
}

/** "1.0" stays as it is typed, since it may be on its way to "1.05"; a value from elsewhere takes its place. */
function useTyped(value: Value) {
  const [typed, setTyped] = useState<string | null>(null)
  const [earlier, setEarlier] = useState(value)
  if (!Object.is(earlier, value)) {
    setEarlier(value)
    if (typed !== null && (!cameOf(typed, value) || (isUnreadable(earlier) && earlier === readTyped(typed))))
      setTyped(null)
  }
  return [typed !== null && cameOf(typed, value) ? typed : asTyped(value), setTyped] as const
}

/** What the browser says, in its own words, of a number outside the bounds or between the steps. */
function objection(number: string, { min, max, step }: NumberFieldProps): string {
  if (min === undefined && max === undefined && step === undefined) return ''
  const native = {
    type: 'number',
    min: min ?? '',
    max: max ?? '',
    step: step ?? 'any',
    value: number.replace(/^\+|\.$/g, ''),
  }
  return Object.assign(document.createElement('input'), native).validationMessage
}

/**
 * What `Input` draws for a number. The browser's own number input drops a comma unseen, so that "6,5" becomes 65, and
 * lets the wheel change its value.
 */
export function NumberField(props: NumberFieldProps) {
  const { value, onChange, min, max, step, className, ref, ...attributes } = props
  const [text, setTyped] = useTyped(value)
  const read = readTyped(text)
  const isWrong = isUnreadable(read)
  const input = useRef<HTMLInputElement>(null)
  const said = useRef('')
  useImperativeHandle(ref, () => input.current as HTMLInputElement)
  useLayoutEffect(() => {
    const message = objection(read, props)
    // The owner may have an objection of its own.
    if (message || (said.current && input.current?.validationMessage === said.current))
      input.current?.setCustomValidity(message)
    said.current = message
  })
  return (
    <input
      inputMode="decimal"
      autoComplete="off"
      spellCheck={false}
      {...attributes}
      {...(isWrong && { pattern: '\\d+', 'aria-invalid': true })}
      type="text"
      ref={input}
      className={classNames(className, 'num', isWrong && 'unreadable')}
      value={text}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange?.(readTyped(target.value), target)
      }}
    />
  )
}
