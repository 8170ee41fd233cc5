import { type Ref, useImperativeHandle, useState } from 'react'
import { matching, type Option } from '../../../../../common/ui/option'
import { AnswerList } from '../controls/answers/AnswerList'
import { MINIMUM_INPUT, Search } from '../controls/answers/AnswerSearch'
import { type ChoiceProps, useOwnChoice } from './useOwnChoice'
import { useServerSearch } from './useServerSearch'

const CONCEPTS = '/openmrs/ws/rest/v1/concept?v=full&q='

export interface SelectProps<T extends object> extends ChoiceProps<T | readonly T[]> {
  /** The options come from the server, at `optionsUrl` followed by the typed text. True unless it is given. */
  readonly asynchronous?: boolean
  readonly options?: readonly T[]
  readonly optionsUrl?: string
  readonly minimumInput?: number
  readonly labelKey?: string
  readonly valueKey?: string
  readonly multiSelect?: boolean
  readonly searchable?: boolean
  readonly enabled?: boolean
  readonly autofocus?: boolean
  /** Asks the server before the input has had the focus. */
  readonly autoload?: boolean
  /** Asks the server once for each text. */
  readonly cache?: boolean
  readonly filterOptions?: (options: readonly T[], text: string, chosen: readonly T[]) => readonly T[]
  readonly ref?: Ref<{ getValue(): readonly T[] }>
}

/** The records on offer for what is typed. */
function useOffers<T extends object>(props: SelectProps<T>) {
  const { asynchronous = true, optionsUrl = CONCEPTS, minimumInput = MINIMUM_INPUT, searchable = true } = props
  const [text, setText] = useState('')
  const [isAwake, setAwake] = useState(Boolean(props.autoload) || !searchable)
  const isSearched = !searchable || text.length >= minimumInput
  const address = asynchronous && isSearched && isAwake ? optionsUrl + encodeURIComponent(text) : undefined
  const found = useServerSearch<T>(address, Boolean(props.cache))
  const given = isSearched ? (props.options ?? []) : []
  const records = (asynchronous ? found : given) ?? []
  const isAwaited = address !== undefined && !found
  return { records, isAwaited, text, setText, isSearched, wake: () => setAwake(true) }
}

/** A select for hosts and for the designer: it stands in no form, and keeps its own choice. */
export function AutoComplete<T extends object>(props: SelectProps<T>) {
  const { asynchronous = true, labelKey = 'display', valueKey = 'uuid', multiSelect, filterOptions } = props
  const { value, hasErrors, choose } = useOwnChoice(props)
  const { records, isAwaited, text, setText, isSearched, wake } = useOffers(props)
  const held = [value ?? []].flat() as T[]
  useImperativeHandle(props.ref, () => ({ getValue: () => held }))

  const asOption = (record: T): Option<unknown> => ({
    value: Reflect.get(record, valueKey),
    label: String(Reflect.get(record, labelKey) ?? ''),
  })
  const offered = (filterOptions?.(records, text, held) ?? records).map(asOption)
  const onValueChange = (options: readonly Option<unknown>[]) => {
    const known = [...records, ...held]
    const chosen = options.flatMap(option => known.find(record => asOption(record).value === option.value) ?? [])
    choose(multiSelect ? chosen : chosen[0])
  }
  const chosen = held.map(asOption)
  const { enabled = true, autofocus: autoFocus } = props
  const shared = { chosen, multiSelect, enabled, hasErrors, autoFocus, onValueChange }
  if (props.searchable === false) return <AnswerList {...shared} options={offered} />
  return (
    <Search
      {...shared}
      // The server also finds by names that it doesn't show.
      options={asynchronous || filterOptions ? offered : matching(offered, text)}
      isSearched={isSearched}
      isAwaited={isAwaited}
      onSearch={setText}
      input={{ onFocus: wake }}
    />
  )
}

/** The same with all of its given options on offer at once. */
export const DropDown = <T extends object>(props: SelectProps<T>) => (
  <AutoComplete {...props} asynchronous={false} minimumInput={0} searchable={props.searchable ?? false} />
)
