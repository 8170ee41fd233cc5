import { observer } from 'mobx-react-lite'
import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { Load } from '../../page/load/load'
import { useTranslate } from '../../page/translation'
import type { LoadState } from '../../ui/LoadNote'
import type { Option } from '../../ui/option'
import { SuggestInput, type SuggestProps } from '../../ui/SuggestInput'
import { TypingPause } from '../../util/calls/typingPause'

/** A suggestion. `value` is written into the field when it is chosen. */
export interface AutocompleteItem {
  readonly value: string
  readonly label?: string
  /** The name that was searched, where the label says more. */
  readonly foundBy?: string
  /** A few words beside the label. */
  readonly note?: string
}

export type InputAttributes = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onSelect'> &
  Pick<SuggestProps<unknown>, 'isChosen' | 'mayStay'>

interface AutocompleteProps<Item> extends InputAttributes {
  text: string
  onText: (text: string) => void
  search: (term: string, input: HTMLInputElement | null) => Promise<readonly Item[]>
  onChoose: (item: Item) => void
  /** In the place of `onChoose`, when the input is left with the whole name of a suggestion. The list may come late. */
  onMeant?: (item: Item) => void
  blurOnSelect?: boolean
  /** Only what is on offer will do, so that it matters when nothing is. */
  strictSelect?: boolean
  /** With so many the search may have found more, and the one that is meant among those. */
  most?: number
  /** Each search is a request, and waits until no key has come for a moment. */
  asksServer?: boolean
  /** The text counts as it was typed. Otherwise the whole name of a suggestion chooses it when the input is left. */
  keepsText?: boolean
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
  const { text, onText, search, onChoose, blurOnSelect, strictSelect, most, minLength, ...others } = props
  const { asksServer, keepsText, onMeant = onChoose, ref, ...attributes } = others
  const translate = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  useImperativeHandle(ref, () => input.current as HTMLInputElement)
  const asking = useRef({ search, term: '' })
  useLayoutEffect(() => {
    asking.current.search = search
  })
  const [pause] = useState(() => new TypingPause())
  const ask = async () => {
    if (asksServer) await pause.wait()
    // A word that a tablet's keyboard has suggested comes with a blank, with which a server finds nothing.
    return asking.current.search(asking.current.term.trim(), input.current)
  }
  const [found] = useState(() => new Load(ask))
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
  // What the device finds by itself is there before anybody could read that it is looked for.
  const isSilent = (state === 'empty' && !strictSelect) || (state === 'loading' && !asksServer)
  const sentence = isCurrent && !isSilent ? SENTENCES[state] : undefined
  return (
    <SuggestInput
      {...attributes}
      ref={input}
      text={text}
      onText={type}
      minimumLength={minimumLength}
      options={isCurrent ? items.map(optionOf) : []}
      isAwaited={isCurrent && state === 'loading' && text.trim().length >= minimumLength}
      nothingFound={sentence && translate(sentence)}
      afterLast={mayBeMore ? translate('AUTOCOMPLETE_MAY_BE_MORE_KEY', { count: items.length }) : undefined}
      onChoose={({ value: item }) => {
        onChoose(item)
        if (blurOnSelect) input.current?.blur()
      }}
      onLeave={keepsText ? undefined : meant => meant && onMeant(meant.value)}
    />
  )
})
