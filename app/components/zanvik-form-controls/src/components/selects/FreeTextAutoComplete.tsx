import { useState } from 'react'
import { matching, type Option } from '../../../../../common/ui/option'
import { SearchList, TagList } from '../../../../../common/ui/SearchList'
import { useRemoveLabel } from '../controls/answers/presentation'
import { removeLastOn } from '../controls/answers/removeLast'

type Choice = Option | readonly Option[] | null

interface FreeTextProps {
  readonly options: readonly Option[]
  /** Taken at first, and with each new list of options. */
  readonly value?: string | Choice
  readonly onChange: (value: Choice, type?: string, translationKey?: string, locale?: string) => void
  readonly multi?: boolean
  readonly clearable?: boolean
  readonly backspaceRemoves?: boolean
  readonly deleteRemoves?: boolean
  /** These three only come back with each change. */
  readonly type?: string
  readonly translationKey?: string
  readonly locale?: string
}

/** The option that a text stands for: a known one, or one of the person's own. */
const optionFor = (options: readonly Option[], text: string | Choice | undefined): Option[] => {
  if (typeof text === 'object') return [text ?? []].flat()
  return text
    ? [options.find(({ value, label }) => value === text || label === text) ?? { value: text, label: text }]
    : []
}

/** Texts of the person's own, with known ones on offer. */
export function FreeTextAutoComplete({ options, value, onChange, multi, ...props }: FreeTextProps) {
  const removeLabel = useRemoveLabel()
  const [text, setText] = useState('')
  const [own, setOwn] = useState<{ options: typeof options; chosen: readonly Option[] }>()
  const chosen = own?.options === options ? own.chosen : optionFor(options, value)
  if (own?.options !== options) setOwn({ options, chosen })

  const keys = [props.backspaceRemoves ? 'Backspace' : [], props.deleteRemoves ? 'Delete' : []].flat()
  const choose = (next: readonly Option[]) => {
    if (!multi && next.length === 0 && !props.clearable && keys.length === 0) return
    setOwn({ options, chosen: next })
    onChange(multi ? next : (next[0] ?? null), props.type, props.translationKey, props.locale)
  }
  const offered = [...new Set([...matching(options, text), ...optionFor(options, text.trim())])]
  const shared = { options: offered, onSearch: setText }
  return multi ? (
    <TagList
      {...shared}
      values={chosen}
      onChange={choose}
      onKeyDown={removeLastOn(keys, chosen, choose)}
      removeLabel={removeLabel}
    />
  ) : (
    <SearchList {...shared} value={chosen[0] ?? null} onChange={one => choose(one ? [one] : [])} />
  )
}
