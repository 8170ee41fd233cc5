import { type ComponentProps, type ReactNode, type ToggleEvent, useId, useRef } from 'react'
import { classNames } from './classNames'
import { Icon } from './Icon'
import { singlePress } from './singlePress'

interface MenuProps {
  /** Names the button; drawn too when there is no icon. */
  label: string
  icon?: string
  /** An icon before the word. */
  sign?: string
  className?: string
  accessKey?: string
  /** `<li>` elements with a button, a link, or a `<span>` that only informs. */
  children: ReactNode
}

const GAP = 8
/** Enough for six choices. */
const ROOM = 300

/** Lays the panel under its button, or above where there is no room, and inside the window. */
function place({ style }: HTMLElement, button: HTMLElement) {
  const { left, right, top, bottom } = button.getBoundingClientRect()
  const { clientWidth: width, clientHeight: height } = document.documentElement
  const opensRight = left + right < width
  const opensDown = height - bottom > Math.min(ROOM, top)
  style.left = opensRight ? `${Math.max(GAP, left)}px` : 'auto'
  style.right = opensRight ? 'auto' : `${Math.max(GAP, width - right)}px`
  style.top = opensDown ? `${bottom + GAP}px` : 'auto'
  style.bottom = opensDown ? 'auto' : `${height - top + GAP}px`
  style.maxHeight = `${(opensDown ? height - bottom : top) - 2 * GAP}px`
}

/** A button that opens a few more choices. A press on one, or anywhere else, closes them. */
export function Menu({ label, icon, sign, className, accessKey, children }: MenuProps) {
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const beforeToggle = (event: ToggleEvent<HTMLElement>) => {
    if (event.newState === 'open' && button.current) place(event.currentTarget, button.current)
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        popoverTarget={id}
        onClick={singlePress()}
        accessKey={accessKey}
        aria-label={icon ? label : undefined}
        className={classNames(icon ? 'icon' : 'button', className)}
      >
        {sign && <Icon name={sign} />}
        {icon ? <Icon name={icon} /> : label}
      </button>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the press comes from the buttons inside, which have their keys */}
      <ul
        id={id}
        popover="auto"
        className="menu"
        onBeforeToggle={beforeToggle}
        onClick={event => event.currentTarget.hidePopover()}
      >
        {children}
      </ul>
    </>
  )
}

/** A line of a menu that only informs. */
export const MenuFact = ({ icon, text }: { icon: string; text: string | undefined }) =>
  text && (
    <li>
      <span>
        <Icon name={icon} className="fa-fw" />
        {text}
      </span>
    </li>
  )

export const MenuAction = ({ icon, children, ...attributes }: { icon: string } & ComponentProps<'button'>) => (
  <li>
    <button type="button" {...attributes}>
      <Icon name={icon} className="fa-fw" />
      {children}
    </button>
  </li>
)
