import { type ComponentType, useEffect, useEffectEvent, useState } from 'react'
import type { TranslatedText, ValueControlProps } from '../../../contracts'
import { useForm } from '../../formContext'
import { AnswerList } from './AnswerList'
import { AnswerSearch } from './AnswerSearch'
import { type PresentationProps, present } from './presentation'

interface Entry {
  readonly id: number
  readonly name: string
}

interface ServerListProps extends ValueControlProps {
  /** Where the list is, unless the form names another place. */
  url: string
  failure: TranslatedText
}

/** One entry of a list that the server keeps, stored by its number. */
export function ServerList({ url, failure, metadata, value, enabled, hasErrors, onChange }: ServerListProps) {
  const { getResults, showNotification, translate } = useForm()
  const [entries, setEntries] = useState<readonly Entry[]>([])
  const { URL, style } = metadata.properties
  const fetchEntries = useEffectEvent(() =>
    getResults<Entry>(URL || url).then(setEntries, () => showNotification(translate(failure), 'error')),
  )
  useEffect(() => void fetchEntries(), [])
  const Presentation: ComponentType<PresentationProps<Entry>> = style === 'autocomplete' ? AnswerSearch : AnswerList
  const stored = entries.filter(({ id }) => id === Number.parseInt(String(value), 10)).slice(0, 1)
  return (
    <Presentation
      {...present(entries, stored, ({ name }) => name)}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={([entry]) => onChange(entry?.value.id)}
    />
  )
}
