import { type MouseEvent, useState } from 'react'
import { matching, type Option, optionKey } from './option'
import { SuggestInput, type SuggestProps } from './SuggestInput'
import { singlePress } from './singlePress'

interface Shared<T>
  extends Omit<SuggestProps<T>, 'text' | 'onText' | 'onChoose' | 'onLeave' | 'chosenIndex' | 'isChosen'> {
  /** What was typed while the options were awaited, and still is. */
  firstText?: string
}

interface SearchListProps<T> extends Shared<T> {
  value: Option<T> | null
  onChange: (value: Option<T> | null) => void
  /** Told what is typed, to bring other options. Without it the given ones are searched. */
  onSearch?: (text: string) => void
  /** A text that names no option takes the earlier value along. */
  forgetsValue?: boolean
}

/**
 * A long list, in which typing finds the one to choose. When the input is left, the whole name of an option chooses it;
 * any other text goes.
 */
export function SearchList<T>(props: SearchListProps<T>) {
  const { options, value, onChange, onSearch, forgetsValue, firstText, ...rest } = props
  const [typed, setTyped] = useState<string | null>(firstText || null)
  const type = (text: string) => {
    setTyped(text)
    onSearch?.(text)
    if (text === '' && value) onChange(null)
  }
  const end = (chosen: Option<T> | undefined) => {
    setTyped(null)
    onSearch?.('')
    if (chosen) onChange(chosen)
  }
  const leave = (meant: Option<T> | undefined) => {
    // A slip that is put right is no change, at which a form's script may clear other fields.
    end(meant?.label === value?.label ? undefined : meant)
    if (!meant && value && forgetsValue) onChange(null)
  }
  const chosenIndex = typed === null && value ? options.findIndex(option => option.label === value.label) : 0
  return (
    <SuggestInput
      {...rest}
      text={typed ?? value?.label ?? ''}
      onText={type}
      chosenIndex={chosenIndex}
      isChosen={typed === null && value !== null}
      options={onSearch || typed === null ? options : matching(options, typed)}
      onChoose={end}
      onLeave={leave}
    />
  )
}

interface TagListProps<T> extends Shared<T> {
  values: readonly Option<T>[]
  onChange: (values: readonly Option<T>[]) => void
  onSearch?: (text: string) => void
  /** Says what the button beside a chosen answer does, such as "Remove Fever". */
  removeLabel: (label: string) => string
}

/**
 * Several answers out of a long list: each chosen one is shown with a button that removes it. What is typed when the
 * input is left does as in `SearchList`.
 */
export function TagList<T>(props: TagListProps<T>) {
  const { options, values, onChange, onSearch, firstText = '', removeLabel, disabled, ...rest } = props
  const [text, setText] = useState(firstText)
  const type = (next: string) => {
    setText(next)
    onSearch?.(next)
  }
  const left = options.filter(option => !values.some(chosen => chosen.value === option.value))
  const end = (chosen: Option<T> | undefined) => {
    type('')
    if (chosen) onChange([...values, chosen])
  }
  const remove = (chosen: Option<T>, { currentTarget, detail }: MouseEvent) => {
    // The button goes, and the focus would go with it. After a touch it may: the input would bring up the keyboard.
    if (detail === 0) currentTarget.closest('.taglist')?.querySelector('input')?.focus()
    onChange(values.filter(other => other !== chosen))
  }
  return (
    <div className="taglist">
      {values.length > 0 && (
        <ul>
          {values.map((chosen, index) => (
            <li key={optionKey(chosen, index)} className="chosen">
              {chosen.label}
              <button
                type="button"
                disabled={disabled}
                aria-label={removeLabel(chosen.label)}
                onClick={singlePress(press => remove(chosen, press))}
              >
                ×
              </button>
            </li>
          ))}
        </ul>
      )}
      <SuggestInput
        {...rest}
        disabled={disabled}
        text={text}
        onText={type}
        options={onSearch ? left : matching(left, text)}
        onChoose={end}
        onLeave={end}
      />
    </div>
  )
}
