import { useFieldGroup } from './Field'
import { type Option, optionKey } from './option'

interface Common<T> {
  options: readonly Option<T>[]
  disabled?: boolean
}

interface One<T> extends Common<T> {
  value: T | null | undefined
  /** A press on the chosen answer takes it back: null. */
  onChange: (value: T | null) => void
}

interface Several<T> extends Common<T> {
  values: readonly T[]
  onChange: (values: readonly T[]) => void
}

/** For answers whose owner says which are chosen, and what a press does. */
export function AnswerButtons<T>({
  options,
  disabled,
  isChosen,
  press,
}: Common<T> & { isChosen: (value: T) => boolean; press: (value: T) => void }) {
  return (
    <div {...useFieldGroup()} className="choices">
      {options.map((option, index) => (
        <button
          key={optionKey(option, index)}
          type="button"
          className="choice"
          aria-pressed={isChosen(option.value)}
          disabled={disabled || option.disabled}
          onClick={() => press(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

/** Answer buttons, of which one can be chosen. */
export function Choice<T>({ value, onChange, ...common }: One<T>) {
  return (
    <AnswerButtons {...common} isChosen={one => one === value} press={one => onChange(one === value ? null : one)} />
  )
}

/** Answer buttons, of which any number can be chosen. */
export function Choices<T>({ values, onChange, ...common }: Several<T>) {
  const toggled = (pressed: T) =>
    values.includes(pressed) ? values.filter(one => one !== pressed) : [...values, pressed]
  return <AnswerButtons {...common} isChosen={one => values.includes(one)} press={one => onChange(toggled(one))} />
}
