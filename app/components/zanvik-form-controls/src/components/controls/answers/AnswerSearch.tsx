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
  const [text, setText] = useState('')
  const isSearched = text.length >= MINIMUM_INPUT
  const options = isSearched ? matching(props.options, text) : []
  const { awaitEntry } = useForm()
  const isAwaited = Boolean(props.isAwaited && text.trim())
  useEffect(() => (isAwaited ? awaitEntry() : undefined), [isAwaited, awaitEntry])
  return <Search {...props} options={options} isSearched={isSearched} onSearch={setText} />
}

interface SearchProps<T> extends PresentationProps<T> {
  /** What is typed is long enough: the options are what it has found. */
  readonly isSearched: boolean
  readonly onSearch: (text: string) => void
  readonly input?: Pick<ComponentProps<'input'>, 'onFocus'>
}

export function Search<T>(props: SearchProps<T>) {
  const { chosen, multiSelect, enabled, hasErrors, onValueChange, isSearched, input, ...list } = props
  const { translate } = useSurroundings()
  const removeLabel = useRemoveLabel()
  const { autoFocus, options, isAwaited, onSearch } = list
  const nothingFound = isAwaited ? undefined : translate(isSearched ? texts.noResults : texts.typeToSearch)
  const shared = { ...input, autoFocus, options, isAwaited, nothingFound, disabled: !enabled, onSearch }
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
