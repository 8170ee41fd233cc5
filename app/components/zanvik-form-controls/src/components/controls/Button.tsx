import { classNames } from '../../../../../common/ui/classNames'
import { useFieldGroup } from '../../../../../common/ui/Field'
import { type Option, optionKey } from '../../../../../common/ui/option'
import type { PresentationProps } from './presentation'

/** One button for each answer. A press on a chosen one takes it back. */
export function Button<T>({ options, chosen, multiSelect, enabled, hasErrors, onValueChange }: PresentationProps<T>) {
  const press = (pressed: Option<T>) => {
    const others = multiSelect ? chosen.filter(option => option !== pressed) : []
    onValueChange(chosen.includes(pressed) ? others : [...others, pressed])
  }
  return (
    <div {...useFieldGroup()} className={classNames('form-control-buttons', hasErrors && 'form-builder-error')}>
      {options.map((option, index) => {
        const isChosen = chosen.includes(option)
        return (
          <button
            key={optionKey(option, index)}
            type="button"
            className={classNames('fl', isChosen && 'active')}
            aria-pressed={isChosen}
            disabled={!enabled}
            onClick={() => press(option)}
          >
            <i className="fa fa-ok" />
            {option.label}
          </button>
        )
      })}
    </div>
  )
}
