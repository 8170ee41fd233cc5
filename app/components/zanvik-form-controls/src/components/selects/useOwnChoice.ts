import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { FormError } from '../../contracts'
import { isCreateByAddMore } from '../../helpers/formNamespace'
import { Validator } from '../../helpers/Validator'

export interface ChoiceProps<V> {
  readonly value?: V
  /** Names of the checks to run. */
  readonly validations?: readonly string[]
  readonly validate?: boolean
  readonly validateForm?: boolean
  readonly formFieldPath?: string
  readonly onValueChange?: (value: V | undefined, errors: FormError[]) => void
}

/**
 * The choice of a select that stands by itself. It follows a host that gives a `value`, and tells the host of every
 * choice, of the value that it starts with, and of a given one that fails a check.
 *
 * @param isChecked Whether new properties mark what is wrong.
 */
export function useOwnChoice<V>(
  props: ChoiceProps<V>,
  isChecked: (before: ChoiceProps<V>, next: ChoiceProps<V>) => boolean = () => true,
) {
  const { value, validations = [], validateForm, formFieldPath = '-0', onValueChange } = props
  const errorsOf = (checked: V | undefined) => Validator.getErrors({ validations, value: checked })
  const [own, setOwn] = useState({ props, value, isMarked: isCreateByAddMore(formFieldPath) })
  if (own.props !== props) {
    const isMarked = own.isMarked || isChecked(own.props, props)
    setOwn({ props, value: 'value' in props ? value : own.value, isMarked })
  }
  const hasErrors = own.isMarked && errorsOf(own.value).length > 0

  const isShown = useRef(false)
  const report = useEffectEvent((_content: string) => {
    const isDue = hasErrors || (!isShown.current && (value !== undefined || validateForm))
    isShown.current = true
    if (isDue) onValueChange?.(value, errorsOf(value))
  })
  // Whenever the page begins to check its form, the control counts as just shown.
  useEffect(() => {
    if (validateForm) isShown.current = false
  }, [validateForm])
  // By content: a host may make the same value anew whenever it draws, also in answer to this report.
  const content = JSON.stringify([value, validateForm])
  useEffect(() => report(content), [content])

  const choose = (chosen: V | undefined) => {
    setOwn({ props, value: chosen, isMarked: true })
    onValueChange?.(chosen, errorsOf(chosen))
  }
  return { value: own.value, hasErrors, choose }
}
