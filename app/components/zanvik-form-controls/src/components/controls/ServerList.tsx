import { useEffect, useState } from 'react'
import type { TranslatedText, ValueControlProps } from '../../contracts'
import { useForm } from '../formContext'
import { AutoComplete } from './AutoComplete'
import { DropDown } from './DropDown'
import { present } from './presentation'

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
  const { get, showNotification, translate } = useForm()
  const [entries, setEntries] = useState<readonly Entry[]>([])
  const { URL, style } = metadata.properties
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is fetched once, when the control is first shown.
  useEffect(() => {
    get<{ results: Entry[] }>(URL || url).then(
      ({ results }) => setEntries(results),
      () => showNotification(translate(failure), 'error'),
    )
  }, [])
  const Presentation = style === 'autocomplete' ? AutoComplete<Entry> : DropDown<Entry>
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
