import type { Answer, ControlProperties, ValueControlProps } from '../../contracts'
import { componentStore } from '../../registry'
import { useForm } from '../formContext'
import { type PresentationProps, present } from './presentation'

function displayType({ autoComplete, dropDown }: ControlProperties): string {
  if (autoComplete) return 'autoComplete'
  return dropDown ? 'dropDown' : 'button'
}

const nameOf = ({ name, displayString }: Answer): string => (typeof name === 'object' ? name.display : name) ?? displayString ?? ''

/** One or several of the answers that a concept has. */
export function CodedControl({ metadata, value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const { multiSelect } = metadata.properties
  const Presentation = componentStore.getRegisteredComponent<PresentationProps<Answer>>(displayType(metadata.properties))
  if (!Presentation) return null
  const answers = (metadata.options ?? metadata.concept?.answers ?? []) as readonly Answer[]
  const stored = [(value ?? []) as Answer | Answer[]].flat()
  const chosen = stored.map(answer => answers.find(({ uuid }) => uuid === answer.uuid) ?? answer)
  // A stored answer that is no longer on offer can be seen, and taken back.
  const offered = [...answers, ...chosen.filter(answer => !answers.includes(answer))]
  return (
    <Presentation
      {...present(offered, chosen, answer => translate({ translationKey: answer.translationKey, value: nameOf(answer) }))}
      multiSelect={Boolean(multiSelect)}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={options => onChange(multiSelect ? options.map(option => option.value) : options[0]?.value)}
    />
  )
}
