import type { Answer, ValueControlProps } from '../../../contracts'
import { answersOf } from '../../../helpers/answers'
import { componentStore } from '../../../registry'
import { useForm } from '../../formContext'
import { UnSupportedComponent } from '../UnSupportedComponent'
import { labelOf, type PresentationProps, present } from './presentation'

/** Yes or no, as a form names them. */
export function BooleanControl({ metadata, value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const Buttons = componentStore.getRegisteredComponent<PresentationProps<Answer>>('button')
  if (!Buttons) return <UnSupportedComponent message="Button component is not supported" />
  const answers = answersOf(metadata)
  const chosen = value === undefined ? undefined : answers.find(answer => answer.value === value)
  return (
    <Buttons
      {...present(answers, chosen ? [chosen] : [], answer => translate(labelOf(answer)))}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={([option]) => onChange(option?.value.value)}
    />
  )
}
