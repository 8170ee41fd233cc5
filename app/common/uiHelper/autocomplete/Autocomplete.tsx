import { observer } from 'mobx-react-lite'
import {
  type ComponentProps,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Load } from '../../page/load/load'
import { useTranslate } from '../../page/translation'
import { afterPress } from '../../ui/afterPress'
import type { LoadState } from '../../ui/LoadNote'
import { named, type Option } from '../../ui/option'
import { SuggestInput } from '../../ui/SuggestInput'

/** A suggestion. `value` is written into the field when it is chosen. */
export interface AutocompleteItem {
  readonly value: string
  readonly label?: string
  /** The name that was searched, where the label says more. */
  readonly foundBy?: string
  /** A few words beside the label. */
  readonly note?: string
}

export type InputAttributes = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onSelect'>

interface AutocompleteProps<Item> extends InputAttributes {
  text: string
  onText: (text: string) => void
  search: (term: string, input: HTMLInputElement | null) => Promise<readonly Item[]>
  onChoose: (item: Item) => void
  blurOnSelect?: boolean
  /** Only what is on offer will do, so that it matters when nothing is. */
  strictSelect?: boolean
  /** With so many the search may have found more, and the one that is meant among those. */
  most?: number
  /** When the input is left, the whole name of a suggestion chooses it, also of one that comes later. */
  choosesNamed?: boolean
}

function optionOf<Item extends AutocompleteItem>(item: Item): Option<Item> {
  const { value, label = value, foundBy = value, note } = item
  return { value: item, label, foundBy, note }
}

const MINIMUM_LENGTH = 2

const SENTENCES: Partial<Record<LoadState, string>> = {
  loading: 'LOAD_UNDER_WAY_KEY',
  empty: 'AUTOCOMPLETE_NOTHING_FOUND_KEY',
  failed: 'AUTOCOMPLETE_FAILED_KEY',
  needsServer: 'AUTOCOMPLETE_NEEDS_SERVER_KEY',
  notOnDevice: 'LOAD_NOT_ON_DEVICE_KEY',
}

/** What the autocompletes share: typing searches, late answers are dropped, and a search that fails says so. */
export const Autocomplete = observer(function Autocomplete<Item extends AutocompleteItem>(
  props: AutocompleteProps<Item>,
) {
  const { text, onText, search, onChoose, blurOnSelect, strictSelect, most, minLength, choosesNamed, ref, ...others } =
    props
  const { onKeyDown, onFocus, onBlur, ...attributes } = others
  const translate = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  useImperativeHandle(ref, () => input.current as HTMLInputElement)
  const asking = useRef({ search, term: '' })
  useLayoutEffect(() => {
    asking.current.search = search
  })
  const [found] = useState(() => new Load(() => asking.current.search(asking.current.term, input.current)))
  const minimumLength = minLength || MINIMUM_LENGTH
  const type = (term: string) => {
    onText(term)
    asking.current.term = term
    if (term.trim().length >= minimumLength) void found.run()
  }
  // What was found for one text is no offer for another that the screen has put there since.
  const [items, state] = [found.value ?? [], found.state]
  const mayBeMore = most && items.length >= most
  const isCurrent = asking.current.term.trim().toLowerCase() === text.trim().toLowerCase()
  const sentence = isCurrent && (state !== 'empty' || strictSelect) ? SENTENCES[state] : undefined
  const options = isCurrent ? items.map(optionOf) : []
  const isLeft = useRef(false)
  const chooseNamed = () => {
    const meant = choosesNamed ? named(options, text) : undefined
    if (meant) afterPress(() => onChoose(meant.value))
  }
  const chooseLate = useEffectEvent(chooseNamed)
  useEffect(() => {
    if (isLeft.current && state === 'shown') chooseLate()
  }, [state])
  const isAwaited = isCurrent && state === 'loading' && text.trim().length >= minimumLength
  return (
    <SuggestInput
      {...attributes}
      onKeyDown={event => {
        onKeyDown?.(event)
        if (event.key !== 'Enter' || !isAwaited) return
        // Pressed for a suggestion that is still looked for, it would close the list before that can be seen.
        event.preventDefault()
        Object.assign(event.nativeEvent, { preventDownshiftDefault: true })
      }}
      onFocus={event => {
        isLeft.current = false
        onFocus?.(event)
      }}
      onBlur={event => {
        isLeft.current = true
        chooseNamed()
        onBlur?.(event)
      }}
      ref={input}
      text={text}
      onText={type}
      minimumLength={minimumLength}
      options={options}
      nothingFound={sentence && translate(sentence)}
      afterLast={mayBeMore ? translate('AUTOCOMPLETE_MAY_BE_MORE_KEY', { count: items.length }) : undefined}
      onChoose={({ value: item }) => {
        onChoose(item)
        if (blurOnSelect) input.current?.blur()
      }}
    />
  )
})
