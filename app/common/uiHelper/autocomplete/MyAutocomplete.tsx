import type { Envelope } from '../../records/common'
import { known } from '../../util/calls/notOnDevice'
import { Autocomplete, type AutocompleteItem, type InputAttributes } from './Autocomplete'

interface MyAutocompleteProps<Data, Item> extends Omit<InputAttributes, 'minLength'> {
  value: string | null | undefined
  /** For each typed text, and for a choice just before `onSelect`. */
  onChange: (text: string) => void
  source: (elementId: string, term: string, itemType: string | undefined) => Promise<Envelope<Data>>
  /** Without it the answer's `data` is the list. */
  responseMap?: (data: Data) => readonly (Item | string)[]
  onSelect?: (item: Item) => void
}

/** A free text with suggestions from a service. */
export function MyAutocomplete<Data, Item extends AutocompleteItem = AutocompleteItem>(
  props: MyAutocompleteProps<Data, Item>,
) {
  const { value, onChange, source, responseMap, onSelect, itemType, ...attributes } = props
  const search = async (term: string, input: HTMLInputElement | null) => {
    const { data } = known(await source(input?.id ?? '', term, itemType))
    const items = responseMap ? responseMap(data) : (data as readonly Item[])
    return items.map(item => (typeof item === 'string' ? ({ value: item } as Item) : item))
  }
  return (
    <Autocomplete<Item>
      {...attributes}
      keepsText
      text={value ?? ''}
      onText={onChange}
      search={search}
      onChoose={item => {
        onChange(item.value)
        onSelect?.(item)
      }}
    />
  )
}
