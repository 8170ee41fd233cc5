import { type ReactNode, useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { Icon } from '../../../../../common/ui/Icon'
import { matching, type Option } from '../../../../../common/ui/option'
import { SearchList, TagList } from '../../../../../common/ui/SearchList'
import { useForm } from '../formContext'
import { texts } from '../texts'
import { type PresentationProps, useRemoveLabel } from './presentation'
import { type FoundConcept, useConceptSearch } from './useConceptSearch'

/** The number of characters from which answers are offered. */
const MINIMUM_INPUT = 2

export const SelectWrapper = ({ hasErrors, children }: { hasErrors: boolean; children: ReactNode }) => (
  <div className={classNames('obs-control-select-wrapper', hasErrors && 'form-builder-error')}>{children}</div>
)

/** Many answers, found by typing. Where none are given, the server's concepts are searched. */
export const AutoComplete = <T,>(props: PresentationProps<T> | ConceptSearchProps) =>
  'options' in props ? <GivenAnswers {...props} /> : <ConceptSearch {...props} />

function GivenAnswers<T>(props: PresentationProps<T>) {
  const [searched, setSearched] = useState<string>()
  return (
    <Search
      {...props}
      options={searched ? matching(props.options, searched) : []}
      searched={searched}
      onSearch={setSearched}
    />
  )
}

type ConceptSearchProps = Omit<PresentationProps<FoundConcept>, 'options'>

function ConceptSearch(props: ConceptSearchProps) {
  const [searched, setSearched] = useState<string>()
  return <Search {...props} options={useConceptSearch(searched)} searched={searched} onSearch={setSearched} />
}

interface SearchProps<T> extends PresentationProps<T> {
  /** What is typed, once it is long enough. */
  readonly searched: string | undefined
  readonly onSearch: (text: string | undefined) => void
}

/** Offers nothing until something is searched, and nothing again after each choice. */
function Search<T>({
  options,
  chosen,
  multiSelect,
  enabled,
  hasErrors,
  onValueChange,
  searched,
  onSearch,
}: SearchProps<T>) {
  const { translate } = useForm()
  const removeLabel = useRemoveLabel()
  const shared = {
    options,
    nothingFound: translate(searched ? texts.noResults : texts.typeToSearch),
    disabled: !enabled,
    onSearch: (text: string) => onSearch(text.length >= MINIMUM_INPUT ? text : undefined),
  }
  const choose = (option: Option<T> | null) => {
    onSearch(undefined)
    onValueChange(option ? [option] : [])
  }
  return (
    <SelectWrapper hasErrors={hasErrors}>
      {multiSelect ? (
        <TagList {...shared} values={chosen} onChange={onValueChange} removeLabel={removeLabel} />
      ) : (
        <SearchList {...shared} value={chosen[0] ?? null} onChange={choose} onBlur={() => onSearch(undefined)} />
      )}
      <Icon name="fa-search" />
    </SelectWrapper>
  )
}
