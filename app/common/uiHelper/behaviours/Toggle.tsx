import type { ComponentProps } from 'react'
import { classNames } from '../../ui/classNames'
import { singlePress } from '../../ui/singlePress'

interface ToggleProps extends Omit<ComponentProps<'button'>, 'value' | 'onChange' | 'onClick'> {
  value: boolean | undefined
  onChange: (value: boolean) => void
}

/** A button that turns something on and off. */
export function Toggle({ value = false, onChange, className, ...attributes }: ToggleProps) {
  return (
    <button
      type="button"
      {...attributes}
      className={classNames(className, value && 'active')}
      aria-pressed={value}
      onClick={singlePress(() => onChange(!value))}
    />
  )
}
