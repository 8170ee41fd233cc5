import { useId } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { useFieldGroup } from '../../../../../common/ui/Field'
import { optionKey } from '../../../../../common/ui/option'
import type { PresentationProps } from './presentation'

/** One of a few answers, which cannot be taken back. */
export function RadioButton<T>({ options, chosen, enabled, hasErrors, onValueChange }: PresentationProps<T>) {
  const name = useId()
  return (
    <div {...useFieldGroup()} className={classNames('form-builder-radio', hasErrors && 'form-builder-error')}>
      {options.map((option, index) => (
        <label key={optionKey(option, index)} className="options-list">
          <input
            type="radio"
            name={name}
            checked={chosen.includes(option)}
            disabled={!enabled}
            onChange={() => onValueChange([option])}
          />
          {option.label}
        </label>
      ))}
    </div>
  )
}
