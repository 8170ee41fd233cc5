import type { ComponentProps } from 'react'
import { classNames } from './classNames'
import { Icon } from './Icon'

interface Kind {
  /** `main` for the one thing that this screen is for, `quiet` for what is seldom needed. */
  kind?: 'main' | 'quiet'
  /** It removes or refuses something. */
  danger?: boolean
  icon?: string
}

const kindClass = ({ kind, danger }: Kind, className?: string) =>
  classNames('button', kind, danger && 'danger', className)

export function Button({ kind, danger, icon, className, children, ...attributes }: Kind & ComponentProps<'button'>) {
  return (
    <button type="button" className={kindClass({ kind, danger }, className)} {...attributes}>
      {icon && <Icon name={icon} />}
      {children}
    </button>
  )
}

export function LinkButton({ kind, danger, icon, className, children, ...attributes }: Kind & ComponentProps<'a'>) {
  return (
    <a className={kindClass({ kind, danger }, className)} {...attributes}>
      {icon && <Icon name={icon} />}
      {children}
    </a>
  )
}
