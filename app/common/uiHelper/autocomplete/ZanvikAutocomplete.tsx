import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { known } from '../../util/calls/notOnDevice'
import { validateOn } from '../forms/fieldValidity'
import { Autocomplete, type AutocompleteItem, type InputAttributes } from './Autocomplete'

interface AutocompleteRequest {
  readonly elementId: string | undefined
  readonly term: string
  readonly elementType: string | undefined
}

interface ZanvikAutocompleteProps<Answer, Item> extends InputAttributes {
  value: string | null | undefined
  /** For each typed text, and for a choice just before `onSelect`. */
  onChange: (text: string) => void
  source: (request: AutocompleteRequest) => Promise<Answer>
  /** Without it the answer is the list. */
  responseMap?: (answer: Answer) => readonly Item[]
  onSelect?: (item: Item) => void
  /** Before every search, also one for which the text is too short. */
  onEdit?: () => void
  blurOnSelect?: boolean
  /** Text that was typed but not chosen stays, and is invalid. */
  strictSelect?: boolean
  asksServer?: boolean
  keepsText?: boolean
  /** With so many the source may have found more. */
  most?: number
  /** What the browser says when it refuses the form for this field. */
  validationMessage?: string
  /** Makes the field invalid, whatever was chosen. */
  isInvalid?: boolean
  /** Hears whether the text of a strict field is an unchosen one: at first, and whenever that changes. */
  onValidity?: (isInvalid: boolean) => void
  /** Counts as chosen. */
  initialValue?: string | null
}

/** Whether the text is one that the person typed and did not choose. */
function useSelection(text: string, initialValue: string | null | undefined) {
  const [typed, setTyped] = useState<string>()
  const [last, setLast] = useState({ initialValue, chosen: initialValue })
  if (last.initialValue !== initialValue) setLast({ initialValue, chosen: initialValue || last.chosen })
  const choose = (chosen: string) => setLast({ initialValue, chosen })
  return { isUnchosen: text !== '' && text === typed && text !== last.chosen, setTyped, choose }
}

/** A text with suggestions from any source. */
export function ZanvikAutocomplete<Answer, Item extends AutocompleteItem = AutocompleteItem>(
  props: ZanvikAutocompleteProps<Answer, Item>,
) {
  const { value, onChange, source, responseMap, onSelect, onEdit, initialValue, ...others } = props
  const { isInvalid, onValidity, validationMessage, className, ref, ...attributes } = others
  const translate = useTranslate()
  const selection = useSelection(value ?? '', initialValue)
  const isUnchosen = Boolean(attributes.strictSelect) && selection.isUnchosen
  const isWrong = isUnchosen || isInvalid
  const tell = useEffectEvent((unchosen: boolean) => attributes.strictSelect && onValidity?.(unchosen))
  useEffect(() => void tell(isUnchosen), [isUnchosen])
  const search = async (term: string, input: HTMLInputElement | null) => {
    const answer = known(await source({ elementId: input?.id, term, elementType: input?.type }))
    return responseMap ? responseMap(answer) : (answer as readonly Item[])
  }
  return (
    <Autocomplete<Item>
      {...attributes}
      ref={input => {
        validateOn(!isWrong, validationMessage || translate('AUTOCOMPLETE_CHOOSE_KEY'))(input)
        if (typeof ref === 'function') ref(input)
        else if (ref) ref.current = input
      }}
      className={classNames(className, isUnchosen && 'illegalValue')}
      text={value ?? ''}
      onText={text => {
        selection.setTyped(text)
        onChange(text)
        onEdit?.()
      }}
      search={search}
      onChoose={item => {
        selection.choose(item.value)
        onChange(item.value)
        onSelect?.(item)
      }}
    />
  )
}
