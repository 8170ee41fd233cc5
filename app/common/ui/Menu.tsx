import { type ReactNode, type ToggleEvent, useId, useRef } from 'react'
import { classNames } from './classNames'
import { Icon } from './Icon'

interface MenuProps {
  /** Names the button; drawn too when there is no icon. */
  label: string
  icon?: string
  className?: string
  /** `<li>` elements with a button, a link, or a `<span>` that only informs. */
  children: ReactNode
}

/** Lays the panel under its button, inside the window. */
function place(panel: HTMLElement, button: HTMLElement) {
  const { left, right, bottom } = button.getBoundingClientRect()
  panel.style.top = `${bottom + 6}px`
  const leftHalf = (left + right) / 2 < window.innerWidth / 2
  panel.style.left = leftHalf ? `${Math.max(8, left)}px` : 'auto'
  panel.style.right = leftHalf ? 'auto' : `${Math.max(8, document.documentElement.clientWidth - right)}px`
}

/** A button that opens a few more choices. A press on one, or anywhere else, closes them. */
export function Menu({ label, icon, className, children }: MenuProps) {
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const beforeToggle = (event: ToggleEvent<HTMLElement>) => {
    if (event.newState === 'open' && button.current) place(event.currentTarget, button.current)
  }
  return (
    <>
      <button ref={button} type="button" popoverTarget={id} aria-label={icon ? label : undefined} className={classNames(icon ? 'icon' : 'button', className)}>
        {icon ? <Icon name={icon} /> : label}
      </button>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the press comes from the buttons inside, which have their keys */}
      <ul id={id} popover="auto" className="menu" onBeforeToggle={beforeToggle} onClick={event => event.currentTarget.hidePopover?.()}>
        {children}
      </ul>
    </>
  )
}
