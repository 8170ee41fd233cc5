import { type ComponentType, useEffect, useEffectEvent, useState } from 'react'
import type { TranslatedText } from '../../../contracts'
import { listNamedFor } from '../../../helpers/kinds'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { fill, texts } from '../../texts'
import { NotFetched } from '../NotFetched'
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

const numberOf = (value: unknown) => Number.parseInt(String(value), 10)

/**
 * One entry of a list that the server keeps, stored by its number. Without the list, or for an entry that has left it,
 * the number stands for the name: a blank would read as "nothing entered".
 */
export function ServerList({ url, failure, metadata, value, enabled, hasErrors, onChange }: ServerListProps) {
  const { getResults, showNotification, translate } = useForm()
  const [entries, setEntries] = useState<readonly Entry[]>([])
  const [hasFailed, setFailed] = useState(false)
  const [opened] = useState(value)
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
  const Presentation: ComponentType<PresentationProps<Entry>> = style === 'autocomplete' ? AnswerSearch : AnswerList
  const unnamed = [...new Set([opened, value].map(numberOf))]
    .filter(id => !Number.isNaN(id) && !entries.some(entry => entry.id === id))
    .map(id => ({ id, name: fill(translate(texts.unnamedEntry), { number: id }) }))
  const offered = [...unnamed, ...entries]
  const stored = offered.filter(({ id }) => id === numberOf(value)).slice(0, 1)
  return (
    <>
      <Presentation
        {...present(offered, stored, ({ name }) => name)}
        enabled={enabled}
        hasErrors={hasErrors}
        onValueChange={([entry]) => onChange(entry?.value.id)}
      />
      {hasFailed && <NotFetched text={texts.listNotFetched} onRetry={fetchEntries} />}
    </>
  )
}
