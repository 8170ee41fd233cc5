import type { BooleanOption, ValueControlProps } from '../../contracts'
import { componentStore } from '../../registry'
import { useForm } from '../formContext'
import { type PresentationProps, present } from './presentation'
import { UnSupportedComponent } from './UnSupportedComponent'

/** Yes or no, as a form names them. */
export function BooleanControl({ metadata, value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const Buttons = componentStore.getRegisteredComponent<PresentationProps<BooleanOption>>('button')
  if (!Buttons) return <UnSupportedComponent message="Button component is not supported" />
  const answers = (metadata.options ?? metadata.concept?.answers ?? []) as readonly BooleanOption[]
  const chosen = answers.filter(answer => answer.value === value).slice(0, 1)
  return (
    <Buttons
      {...present(answers, chosen, ({ name, translationKey }) => translate({ translationKey, value: name }))}
      enabled={enabled}
      hasErrors={hasErrors}
      onValueChange={([answer]) => onChange(answer?.value.value)}
    />
  )
}
