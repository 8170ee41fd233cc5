import { type ReactNode, useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { matching, type Option } from '../../../../../common/ui/option'
import { SearchList, TagList } from '../../../../../common/ui/SearchList'
import { useForm } from '../formContext'
import type { PresentationProps } from './presentation'
import { fill, texts } from './texts'
import { useConceptSearch } from './useConceptSearch'

/** The number of characters from which answers are offered. */
const MINIMUM_INPUT = 2

export const SelectWrapper = ({ hasErrors, children }: { hasErrors: boolean; children: ReactNode }) => (
  <div className={classNames('obs-control-select-wrapper', hasErrors && 'form-builder-error')}>{children}</div>
)

interface AutoCompleteProps<T> extends Omit<PresentationProps<T>, 'options'> {
  /** Without them the server's concepts are searched. */
  readonly options?: readonly Option<T>[]
}

/** Many answers, found by typing. The list stays closed until then, and closes after each choice. */
export function AutoComplete<T>({ options, chosen, multiSelect, enabled, hasErrors, onValueChange }: AutoCompleteProps<T>) {
  const { translate } = useForm()
  const [text, setText] = useState('')
  const isSearched = text.length >= MINIMUM_INPUT
  const concepts = useConceptSearch(isSearched && !options ? text : undefined) as readonly Option<T>[]
  const shared = {
    options: isSearched ? (options ? matching(options, text) : concepts) : [],
    nothingFound: translate(isSearched ? texts.noResults : texts.typeToSearch),
    disabled: !enabled,
    onSearch: setText,
  }
  const choose = (next: readonly Option<T>[]) => {
    setText('')
    onValueChange(next)
  }
  return (
    <SelectWrapper hasErrors={hasErrors}>
      {multiSelect ? (
        <TagList {...shared} values={chosen} onChange={choose} removeLabel={answer => fill(translate(texts.removeAnswer), { answer })} />
      ) : (
        <SearchList {...shared} value={chosen[0] ?? null} onChange={option => choose(option ? [option] : [])} onBlur={() => setText('')} />
      )}
    </SelectWrapper>
  )
}
