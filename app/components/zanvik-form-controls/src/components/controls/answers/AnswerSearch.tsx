import { type ComponentProps, type ReactNode, useEffect, useState } from 'react'
import { classNames } from '../../../../../../common/ui/classNames'
import { Icon } from '../../../../../../common/ui/Icon'
import { matching } from '../../../../../../common/ui/option'
import { SearchList, TagList } from '../../../../../../common/ui/SearchList'
import { useForm, useSurroundings } from '../../formContext'
import { texts } from '../../texts'
import { type PresentationProps, useRemoveLabel } from './presentation'
import { removeLastOn } from './removeLast'

/** The number of characters from which answers are offered. */
export const MINIMUM_INPUT = 2

export const SelectWrapper = ({ hasErrors, children }: { hasErrors: boolean; children: ReactNode }) => (
  <div className={classNames('obs-control-select-wrapper', hasErrors && 'form-builder-error')}>{children}</div>
)

/**
 * Many answers, found by typing. Nothing is offered until something is searched, and nothing again after each choice.
 */
export function AnswerSearch<T>(props: PresentationProps<T>) {
  const { record, isAwaited } = props
  // The field may have been put away before the list was there.
  const [text, setText] = useState(record?.awaited ?? '')
  const { awaitName } = useForm()
  const awaited = isAwaited ? text.trim() : ''
  useEffect(() => {
    if (record && record.awaited !== awaited) awaitName(record.key, awaited)
  }, [record, awaited, awaitName])
  const isSearched = text.length >= MINIMUM_INPUT
  const options = isSearched ? matching(props.options, text) : []
  return <Search {...props} firstText={text} options={options} isSearched={isSearched} onSearch={setText} />
}

interface SearchProps<T> extends PresentationProps<T> {
  /** What is typed is long enough: the options are what it has found. */
  readonly isSearched: boolean
  readonly onSearch: (text: string) => void
  readonly firstText?: string
  readonly input?: Pick<ComponentProps<'input'>, 'onFocus'>
}

export function Search<T>(props: SearchProps<T>) {
  const { chosen, multiSelect, enabled, hasErrors, onValueChange, isSearched, input, ...list } = props
  const { translate } = useSurroundings()
  const removeLabel = useRemoveLabel()
  const { autoFocus, firstText, options, isAwaited, onSearch } = list
  const nothingFound = isAwaited ? undefined : translate(isSearched ? texts.noResults : texts.typeToSearch)
  const shared = { ...input, autoFocus, firstText, options, isAwaited, nothingFound, disabled: !enabled, onSearch }
  return (
    <SelectWrapper hasErrors={hasErrors}>
      {multiSelect ? (
        <TagList
          {...shared}
          values={chosen}
          onChange={onValueChange}
          onKeyDown={removeLastOn(['Backspace'], chosen, onValueChange)}
          removeLabel={removeLabel}
        />
      ) : (
        <SearchList {...shared} value={chosen[0] ?? null} onChange={option => onValueChange(option ? [option] : [])} />
      )}
      <Icon name="fa-search" />
    </SelectWrapper>
  )
}
