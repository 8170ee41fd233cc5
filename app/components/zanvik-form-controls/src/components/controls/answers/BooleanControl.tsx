import type { Answer } from '../../../contracts'
import { answersOf } from '../../../helpers/answers'
import { componentFor } from '../../../registry'
import type { ValueControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { UnSupportedComponent } from '../UnSupportedComponent'
import { labelOf, type PresentationProps, present } from './presentation'

/** Yes or no, as a form names them. */
export function BooleanControl({ metadata, record, value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const Buttons = componentFor<PresentationProps<Answer>>('choice', 'button')
  if (!Buttons) return <UnSupportedComponent message="Button component is not supported" />
  const answers = answersOf(metadata)
  const chosen = value === undefined ? undefined : answers.find(answer => answer.value === value)
  return (
    <Buttons
      {...present(answers, chosen ? [chosen] : [], answer => translate(labelOf(answer)))}
      record={record}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={([option], told) => onChange(option?.value.value, told)}
    />
  )
}
