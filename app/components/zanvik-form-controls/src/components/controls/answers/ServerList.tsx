import { type ComponentType, useEffect, useEffectEvent, useState } from 'react'
import type { TranslatedText } from '../../../contracts'
import { listNamedFor } from '../../../helpers/kinds'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { fill, texts } from '../../texts'
import { NotFetched } from '../NotFetched'
import { AnswerList } from './AnswerList'
import { AnswerSearch } from './AnswerSearch'
import type { PresentationProps } from './presentation'

interface Entry {
  readonly id: number
  readonly [field: string]: unknown
}

/** How pages that are not ours may have a list shown. */
export interface ListSettings {
  /** The field of an entry that is read. */
  readonly labelKey?: string
  /** The field that tells one entry from another. Its `id` is stored in any case. */
  readonly valueKey?: string
  readonly autofocus?: boolean
}

interface ServerListProps extends ValueControlProps, ListSettings {
  /** Where the list is, unless the form names another place. */
  url: string
  failure: TranslatedText
}

const numberOf = (value: unknown) => Number.parseInt(String(value), 10)

/**
 * One entry of a list that the server keeps, stored by its number. Without the list, or for an entry that has left it,
 * the number stands for the name: a blank would read as "nothing entered".
 */
export function ServerList(props: ServerListProps) {
  const { url, failure, metadata, record, value, enabled, hasErrors, onChange } = props
  const { labelKey = 'name', valueKey = 'id', autofocus } = props
  const { getResults, showNotification, translate } = useForm()
  const [answered, setEntries] = useState<readonly Entry[]>()
  const [hasFailed, setFailed] = useState(false)
  const [opened] = useState(value)
  const entries = answered ?? []
  const isAwaited = !answered && !hasFailed
  const { style } = metadata.properties
  const fetchEntries = () => {
    setFailed(false)
    getResults<Entry>(listNamedFor(metadata) || url).then(setEntries, () => {
      setFailed(true)
      showNotification(translate(failure), 'error')
    })
  }
  const fetchFirst = useEffectEvent(fetchEntries)
  useEffect(() => fetchFirst(), [])
  const Presentation: ComponentType<PresentationProps> = style === 'autocomplete' ? AnswerSearch : AnswerList
  const unnamed = [...new Set([opened, value].map(numberOf))]
    .filter(id => !Number.isNaN(id) && !entries.some(entry => entry.id === id))
    .map(id => ({ id, [labelKey]: isAwaited ? '…' : fill(translate(texts.unnamedEntry), { number: id }) }))
  const offered: readonly Entry[] = [...unnamed, ...entries]
  const options = offered.map(entry => ({ value: entry[valueKey] ?? entry.id, label: String(entry[labelKey] ?? '') }))
  const stored = offered.findIndex(({ id }) => id === numberOf(value))
  return (
    <>
      <Presentation
        options={options}
        // What was typed before the list failed waits for the next try.
        isAwaited={isAwaited || (hasFailed && record.awaited !== '')}
        record={record}
        chosen={stored < 0 ? [] : options.slice(stored, stored + 1)}
        enabled={enabled}
        hasErrors={hasErrors}
        autoFocus={autofocus}
        onValueChange={([chosen]) => onChange(offered[options.findIndex(({ value }) => value === chosen?.value)]?.id)}
      />
      {hasFailed && <NotFetched text={texts.listNotFetched} onRetry={fetchEntries} />}
    </>
  )
}
