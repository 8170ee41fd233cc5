import {
  type UseComboboxReturnValue,
  type UseComboboxState,
  type UseComboboxStateChangeOptions,
  useCombobox,
} from 'downshift'
import { type ComponentProps, useEffect, useRef } from 'react'
import { afterPress } from './afterPress'
import { classNames } from './classNames'
import { useFieldGroup, useFieldLinks } from './Field'
import { allNamed, type Option, optionKey } from './option'
import { type Typed, useUnchosen } from './useUnchosen'

export interface SuggestProps<T> extends Typed<T>, Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  onText: (text: string) => void
  onChoose: (option: Option<T>) => void
  /** Number of characters from which something is offered; 0 offers everything at once. */
  minimumLength?: number
  /** Position of the option that is chosen now. The list opens there, so that Enter changes nothing by accident. */
  chosenIndex?: number
  /** The text is the name of what is chosen, and no words of the person's own. */
  isChosen?: boolean
  /** Said when there is nothing to offer. */
  nothingFound?: string
  /** Said below the last option. */
  afterLast?: string
}

type Change<T> = UseComboboxStateChangeOptions<Option<T>>

/** Only a press or the Enter key chooses: leaving the input must not put an answer into a record. */
function keepUnlessChosen<T>(state: UseComboboxState<Option<T>>, { type, changes }: Change<T>) {
  const { InputBlur, InputKeyDownEscape } = useCombobox.stateChangeTypes
  if (type !== InputBlur && type !== InputKeyDownEscape) return changes
  return { ...changes, selectedItem: state.selectedItem, inputValue: state.inputValue }
}

/** What is typed takes the place of a choice, as after Tab. A second press puts the caret into the text. */
const selectWhole = (input: HTMLInputElement) =>
  afterPress(() => {
    if (input.selectionStart === input.selectionEnd) input.select()
  })

/** The browser keeps what is selected when a finger comes down on it. */
const freeCaret = (input: HTMLInputElement) => {
  if (input === document.activeElement) input.setSelectionRange(input.value.length, input.value.length)
}

interface OffersProps<T> {
  box: UseComboboxReturnValue<Option<T>>
  options: readonly Option<T>[]
  message: string | undefined
  afterLast: string | undefined
}

function Offers<T>({ box, options, message, afterLast }: OffersProps<T>) {
  const { 'aria-labelledby': labelId } = useFieldGroup()
  const shown = box.isOpen ? options : []
  const isTold = box.isOpen && options.length === 0 && Boolean(message)
  return (
    <>
      <ul {...box.getMenuProps()} aria-labelledby={labelId} className="offers" hidden={shown.length === 0}>
        {shown.map((option, index) => (
          <li key={optionKey(option, index)} {...box.getItemProps({ item: option, index })}>
            {option.label}
            {option.note && <span className="soft small">{option.note}</span>}
          </li>
        ))}
        {afterLast && shown.length > 0 && (
          <li role="presentation" className="soft small">
            {afterLast}
          </li>
        )}
      </ul>
      <div aria-live="polite" className={classNames(isTold && 'offers')}>
        {isTold && <p className="soft">{message}</p>}
      </div>
    </>
  )
}

/** Text that a person types freely or takes from a list that opens below it. */
export function SuggestInput<T>(props: SuggestProps<T>) {
  const {
    text,
    onText,
    options,
    onChoose,
    onLeave,
    isAwaited,
    mayStay,
    chosenIndex = 0,
    isChosen,
    minimumLength = 0,
    nothingFound,
    afterLast,
    className,
    ...attributes
  } = props
  const longEnough = text.trim().length >= minimumLength
  const offered = longEnough ? options : []
  const message = longEnough ? nothingFound : undefined
  // Whoever has typed a whole name means that, also where it stands below a longer one.
  const [meant] = text && !chosenIndex ? allNamed(offered, text) : []
  const first = meant ? offered.indexOf(meant) : chosenIndex
  const links = useFieldLinks()
  const unchosen = useUnchosen({ text, options, isAwaited, onLeave, mayStay })
  /** The next press into the input is the first since, although the focus has stayed there. */
  const isJustChosen = useRef(false)
  const box = useCombobox<Option<T>>({
    items: [...offered],
    inputValue: text,
    inputId: attributes.id ?? links.id,
    selectedItem: null,
    itemToString: option => option?.label ?? '',
    // It also asks about position -1, where what is chosen is not on offer: a text of the person's own, say.
    isItemDisabled: (option: Option<T> | undefined) => option?.disabled === true,
    defaultHighlightedIndex: first,
    stateReducer: keepUnlessChosen,
    onSelectedItemChange: ({ selectedItem }) => {
      if (!selectedItem) return
      unchosen.choose()
      isJustChosen.current = true
      onChoose(selectedItem)
    },
  })
  const { isOpen, highlightedIndex, openMenu, setHighlightedIndex } = box
  // By its label: a screen may make the same options anew whenever it draws, and must not take the person's place in
  // them.
  const firstLabel = offered[0]?.label
  useEffect(() => {
    if (isOpen && firstLabel !== undefined) setHighlightedIndex(first)
  }, [isOpen, firstLabel, first, setHighlightedIndex])
  return (
    <div className="search">
      <input
        autoComplete="off"
        {...box.getInputProps({
          'aria-labelledby': undefined,
          ...links,
          ...attributes,
          className: classNames('input', className),
          onChange: event => {
            unchosen.type()
            onText(event.currentTarget.value)
          },
          onMouseDown: event => {
            const takeText = isJustChosen.current ? selectWhole : freeCaret
            if (isChosen) takeText(event.currentTarget)
            isJustChosen.current = false
            attributes.onMouseDown?.(event)
          },
          onFocus: event => {
            unchosen.comeBack()
            isJustChosen.current = false
            if (isChosen) selectWhole(event.currentTarget)
            attributes.onFocus?.(event)
          },
          onBlur: event => {
            unchosen.leave()
            attributes.onBlur?.(event)
          },
          onKeyDown: event => {
            attributes.onKeyDown?.(event)
            const isHeld = event.key === 'Enter' && !(isOpen && offered[highlightedIndex]) && unchosen.holdsEnter()
            if (isHeld) {
              event.preventDefault()
              openMenu()
            }
            // With no list to close a dialog around the field must hear of Escape. Home and End move in the text, as everywhere.
            const isForDialog = event.key === 'Escape' && !(isOpen && (offered.length > 0 || message))
            if (isHeld || isForDialog || event.key === 'Home' || event.key === 'End')
              Object.assign(event.nativeEvent, { preventDownshiftDefault: true })
          },
        })}
      />
      <Offers box={box} options={offered} message={message} afterLast={afterLast} />
    </div>
  )
}
