/** Previews that show the view registered for a display type or a handler. */
import { useEffect, useEffectEvent, useState } from 'react'
import { displayType } from '../../components/controls/answers/CodedControl'
import { LOCATIONS } from '../../components/controls/answers/Location'
import { PROVIDERS } from '../../components/controls/answers/Provider'
import { useSurroundings } from '../../components/formContext'
import { AutoComplete, type SelectProps } from '../../components/selects/AutoComplete'
import type { Answer } from '../../contracts'
import { nameOf } from '../../helpers/answers'
import { listNamedFor } from '../../helpers/kinds'
import type { Draft, PreviewProps } from '../contracts'
import { descriptorOf } from '../definitions/registered'
import { TranslationKeyGenerator } from '../definitions/TranslationKeyGenerator'
import { datatypeDesigner, type OptionsProps } from './inputs'

function withAnswerKeys({ concept, ...metadata }: Draft): Draft {
  const keyed = (answer: Answer) => ({
    ...answer,
    translationKey: answer.translationKey || new TranslationKeyGenerator(nameOf(answer), metadata.id).build(),
  })
  return { ...metadata, concept: { ...concept, ...(concept?.answers && { answers: concept.answers.map(keyed) }) } }
}

export const CodedControlDesigner = datatypeDesigner(({ metadata: { concept, properties = {} } }) => {
  const Preview = descriptorOf<SelectProps<Answer>>(displayType(properties))?.control
  const options = (concept?.answers ?? []).map(answer => ({ name: nameOf(answer), value: answer.uuid }))
  return Preview && <Preview asynchronous={false} labelKey="name" valueKey="value" options={options} />
}, withAnswerKeys)

const YES_AND_NO = [
  { name: 'Yes', translationKey: 'BOOLEAN_YES', value: true },
  { name: 'No', translationKey: 'BOOLEAN_NO', value: false },
]

export const BooleanControlDesigner = datatypeDesigner(
  ({ metadata }) => {
    const Buttons = descriptorOf<OptionsProps>('button')?.control
    return Buttons && <Buttons options={metadata.options ?? YES_AND_NO} />
  },
  metadata => ({ ...metadata, options: metadata.options ?? YES_AND_NO }),
)

export const ComplexControlDesigner = datatypeDesigner(props => {
  const Handler = descriptorOf<PreviewProps>(props.metadata.concept?.conceptHandler)?.control
  return Handler && <Handler {...props} />
})

/** Asks for its list once: another address takes effect when the builder shows it anew. */
function ServerListDesigner({ url, message, metadata, setError }: PreviewProps & { url: string; message: string }) {
  const { getResults } = useSurroundings()
  const [options, setOptions] = useState<readonly object[]>([])
  const ask = useEffectEvent(() => getResults<object>(listNamedFor(metadata) || url))
  const complain = useEffectEvent(() => setError?.({ message }))
  useEffect(() => {
    let isShown = true
    ask().then(setOptions, () => isShown && complain())
    return () => {
      isShown = false
    }
  }, [])
  const searchable = metadata.properties?.style === 'autocomplete'
  return (
    <AutoComplete
      asynchronous={false}
      labelKey="name"
      valueKey="id"
      options={options}
      searchable={searchable}
      minimumInput={searchable ? 2 : 0}
    />
  )
}

export const LocationDesigner = (props: PreviewProps) => (
  <ServerListDesigner {...props} url={LOCATIONS} message="Invalid Location URL" />
)

export const ProviderDesigner = (props: PreviewProps) => (
  <ServerListDesigner {...props} url={PROVIDERS} message="Invalid Provider URL" />
)
