import { Select } from '../../../../../../common/ui/inputs'
import { TagList } from '../../../../../../common/ui/SearchList'
import { SelectWrapper } from './AnswerSearch'
import { type PresentationProps, useRemoveLabel } from './presentation'
import { removeLastOn } from './removeLast'

/** A few answers, all offered at once. */
export function AnswerList<T>({
  options,
  chosen,
  multiSelect,
  enabled,
  hasErrors,
  autoFocus,
  onValueChange,
}: PresentationProps<T>) {
  const removeLabel = useRemoveLabel()
  const find = (value: T | null) => options.filter(option => option.value === value)
  return (
    <SelectWrapper hasErrors={hasErrors}>
      {multiSelect ? (
        <TagList
          options={options}
          values={chosen}
          onChange={onValueChange}
          disabled={!enabled}
          autoFocus={autoFocus}
          inputMode="none"
          onKeyDown={removeLastOn(['Backspace'], chosen, onValueChange)}
          removeLabel={removeLabel}
        />
      ) : (
        <Select
          options={options}
          value={chosen[0]?.value}
          onChange={value => onValueChange(find(value))}
          disabled={!enabled}
          autoFocus={autoFocus}
          empty=""
        />
      )}
    </SelectWrapper>
  )
}
