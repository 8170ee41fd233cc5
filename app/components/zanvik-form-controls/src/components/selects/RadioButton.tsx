import { useId, useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { useFieldGroup } from '../../../../../common/ui/Field'
import type { FormError } from '../../contracts'
import { Validator } from '../../helpers/Validator'

interface RadioProps<V> {
  readonly options: readonly { readonly name: string; readonly value: V }[]
  /** The choice that it starts with. */
  readonly value?: V
  /** Checks the `value` of each new set of properties. */
  readonly validate?: boolean
  readonly validations?: readonly string[]
  readonly onValueChange: (value: V, errors: FormError[]) => void
}

/** One of a few answers, which cannot be taken back. */
export function RadioButton<V>(props: RadioProps<V>) {
  const { options, validate, validations = [], onValueChange } = props
  const group = useId()
  const errorsOf = (value: V | undefined) => Validator.getErrors({ validations, value })
  const [own, setOwn] = useState({ props, value: props.value, hasErrors: false })
  if (own.props !== props)
    setOwn({ ...own, props, hasErrors: validate ? errorsOf(props.value).length > 0 : own.hasErrors })
  const choose = (value: V) => {
    const errors = errorsOf(value)
    setOwn({ props, value, hasErrors: errors.length > 0 })
    onValueChange(value, errors)
  }
  return (
    <div {...useFieldGroup()} className={classNames('form-builder-radio', own.hasErrors && 'form-builder-error')}>
      {options.map(({ name, value }) => (
        <label key={String(value)} className="options-list">
          <input
            type="radio"
            name={group}
            value={String(value)}
            checked={value === own.value}
            onChange={() => choose(value)}
          />
          {name}
        </label>
      ))}
    </div>
  )
}
