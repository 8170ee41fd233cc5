import { useFieldGroup } from './Field'
import { type Option, optionKey } from './option'
import { singlePress } from './singlePress'

interface Offered<T> {
  options: readonly Option<T>[]
  disabled?: boolean
}

/** For answers whose owner says which are chosen, and what a press does. */
export function AnswerButtons<T>({
  options,
  disabled,
  isChosen,
  press,
}: Offered<T> & { isChosen: (value: T) => boolean; press: (value: T) => void }) {
  return (
    <div {...useFieldGroup()} className="choices">
      {options.map((option, index) => (
        <button
          key={optionKey(option, index)}
          type="button"
          className="choice"
          aria-pressed={isChosen(option.value)}
          disabled={disabled || option.disabled}
          onClick={singlePress(() => press(option.value))}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

interface ChoiceProps<T> extends Offered<T> {
  value: T | null | undefined
  /** A press on the chosen answer takes it back: null. */
  onChange: (value: T | null) => void
}

/** Answer buttons, of which one can be chosen. */
export function Choice<T>({ value, onChange, ...offered }: ChoiceProps<T>) {
  return (
    <AnswerButtons {...offered} isChosen={one => one === value} press={one => onChange(one === value ? null : one)} />
  )
}
