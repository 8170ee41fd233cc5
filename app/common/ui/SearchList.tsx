import { type MouseEvent, useEffect, useEffectEvent, useState } from 'react'
import { afterPress } from './afterPress'
import { matching, named, type Option, optionKey } from './option'
import { SuggestInput, type SuggestProps } from './SuggestInput'
import { singlePress } from './singlePress'

type Shared<T> = Omit<SuggestProps<T>, 'text' | 'onText' | 'onChoose' | 'chosenIndex'>

interface SearchListProps<T> extends Shared<T> {
  value: Option<T> | null
  onChange: (value: Option<T> | null) => void
  /** Told what is typed, to bring other options. Without it the given ones are searched. */
  onSearch?: (text: string) => void
}

/**
 * A long list, in which typing finds the one to choose. When the input is left, the whole name of a given option
 * chooses it; any other text goes.
 */
export function SearchList<T>(props: SearchListProps<T>) {
  const { options, value, onChange, onSearch, onBlur, onKeyDown, ...rest } = props
  const [typed, setTyped] = useState<string | null>(null)
  const type = (text: string) => {
    setTyped(text)
    onSearch?.(text)
    if (text === '' && value) onChange(null)
  }
  const settle = () => {
    const meant = typed ? named(options, typed) : undefined
    // A slip that is put right is no change, at which a form's script may clear other fields.
    if (meant && meant.label !== value?.label) afterPress(() => onChange(meant))
    setTyped(null)
  }
  const offered = onSearch || typed === null ? options : matching(options, typed)
  const chosenIndex = typed === null && value ? options.findIndex(option => option.label === value.label) : 0
  return (
    <SuggestInput
      {...rest}
      text={typed ?? value?.label ?? ''}
      onText={type}
      chosenIndex={chosenIndex}
      options={offered}
      onChoose={option => {
        setTyped(null)
        onChange(option)
      }}
      onKeyDown={event => {
        onKeyDown?.(event)
        // With nothing marked, the key submits the form, which must not send another value than the one that it shows.
        const isMarked = offered.length > 0 && event.currentTarget.getAttribute('aria-activedescendant')
        if (event.key === 'Enter' && !isMarked && !onSearch) settle()
      }}
      onBlur={event => {
        settle()
        onBlur?.(event)
      }}
    />
  )
}

interface TagListProps<T> extends Shared<T> {
  values: readonly Option<T>[]
  onChange: (values: readonly Option<T>[]) => void
  onSearch?: (text: string) => void
  /** The options are on their way. What is typed waits for them, also when the input has been left. */
  isAwaited?: boolean
  /** Says what the button beside a chosen answer does, such as "Remove Fever". */
  removeLabel: (label: string) => string
}

/**
 * Several answers out of a long list: each chosen one is shown with a button that removes it. What is typed when the
 * input is left does as in `SearchList`.
 */
export function TagList<T>(props: TagListProps<T>) {
  const { options, values, onChange, onSearch, isAwaited, removeLabel, disabled, onFocus, onBlur, ...rest } = props
  const [text, setText] = useState('')
  const [isLeft, setLeft] = useState(false)
  const type = (next: string) => {
    setText(next)
    onSearch?.(next)
  }
  const left = options.filter(option => !values.some(chosen => chosen.value === option.value))
  const offered = onSearch ? left : matching(left, text)
  const choose = (option: Option<T>) => {
    type('')
    onChange([...values, option])
  }
  const settle = () => {
    const meant = text ? named(offered, text) : undefined
    if (meant) afterPress(() => choose(meant))
    else if (text) type('')
  }
  const settleLate = useEffectEvent(settle)
  useEffect(() => {
    if (isLeft && !isAwaited) settleLate()
  }, [isLeft, isAwaited])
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
        options={offered}
        onChoose={choose}
        onFocus={event => {
          setLeft(false)
          onFocus?.(event)
        }}
        onBlur={event => {
          if (isAwaited) setLeft(true)
          else settle()
          onBlur?.(event)
        }}
      />
    </div>
  )
}
