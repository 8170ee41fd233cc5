import { classNames } from '../../../../../../common/ui/classNames'
import { useFieldGroup } from '../../../../../../common/ui/Field'
import { Icon } from '../../../../../../common/ui/Icon'
import { type Option, optionKey } from '../../../../../../common/ui/option'
import { singlePress } from '../../../../../../common/ui/singlePress'
import type { PresentationProps } from './presentation'

/** One button for each answer. A press on a chosen one takes it back. */
export function Button<T>({ options, chosen, multiSelect, enabled, hasErrors, onValueChange }: PresentationProps<T>) {
  const press = (pressed: Option<T>) => {
    const others = multiSelect ? chosen.filter(option => option !== pressed) : []
    onValueChange(chosen.includes(pressed) ? others : [...others, pressed])
  }
  return (
    <div {...useFieldGroup()} className={classNames('form-control-buttons choices', hasErrors && 'form-builder-error')}>
      {options.map((option, index) => {
        const isChosen = chosen.includes(option)
        return (
          <button
            key={optionKey(option, index)}
            type="button"
            className={classNames('fl choice', isChosen && 'active')}
            aria-pressed={isChosen}
            disabled={!enabled}
            onClick={singlePress(() => press(option))}
          >
            <Icon name="fa-ok" />
            {option.label}
          </button>
        )
      })}
    </div>
  )
}
