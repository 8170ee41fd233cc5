import { useState } from 'react'
import { matching } from '../../../../../common/ui/option'
import { TagList } from '../../../../../common/ui/SearchList'
import { SuggestInput } from '../../../../../common/ui/SuggestInput'
import { type PresentationProps, useRemoveLabel } from './presentation'

const asOptions = (typed: string) => (typed ? [{ value: typed, label: typed }] : [])

/** Texts of the person's own, with known ones on offer. */
export const FreeTextAutoComplete = (props: PresentationProps<string>) =>
  props.multiSelect ? <SeveralTexts {...props} /> : <OneText {...props} />

function OneText({ options, chosen, enabled, onValueChange }: PresentationProps<string>) {
  const text = chosen[0]?.label ?? ''
  return (
    <SuggestInput
      text={text}
      onText={typed => onValueChange(asOptions(typed))}
      options={matching(options, text)}
      onChoose={option => onValueChange([option])}
      disabled={!enabled}
    />
  )
}

function SeveralTexts({ options, chosen, enabled, onValueChange }: PresentationProps<string>) {
  const [text, setText] = useState('')
  const removeLabel = useRemoveLabel()
  const own = options.some(({ label }) => label === text.trim()) ? [] : asOptions(text.trim())
  const offered = [...matching(options, text), ...own]
  return (
    <TagList
      options={offered}
      values={chosen}
      onChange={onValueChange}
      onSearch={setText}
      removeLabel={removeLabel}
      disabled={!enabled}
    />
  )
}
