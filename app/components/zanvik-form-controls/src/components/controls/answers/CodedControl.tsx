import type { Answer, ControlProperties } from '../../../contracts'
import { answersIn, answersOf, asOffered } from '../../../helpers/answers'
import { componentFor } from '../../../registry'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { labelOf, type PresentationProps, present } from './presentation'

export function displayType({ autoComplete, dropDown }: Partial<ControlProperties>): string {
  if (autoComplete) return 'autoComplete'
  return dropDown ? 'dropDown' : 'button'
}

/** One or several of the answers that a concept has. */
export function CodedControl({ metadata, record, value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const { multiSelect } = metadata.properties
  const Presentation = componentFor<PresentationProps<Answer>>('choice', displayType(metadata.properties))
  if (!Presentation) return null
  const answers = answersOf(metadata)
  const chosen = answersIn(value).map(stored => asOffered(metadata, stored))
  // A stored answer that is no longer on offer can be seen, and taken back.
  const offered = [...answers, ...chosen.filter(answer => !answers.includes(answer))]
  return (
    <Presentation
      {...present(offered, chosen, answer => translate(labelOf(answer)))}
      multiSelect={Boolean(multiSelect)}
      record={record}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={(options, told) =>
        onChange(multiSelect ? options.map(option => option.value) : options[0]?.value, told)
      }
    />
  )
}
