import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './classNames'
import { Icon } from './Icon'

interface BarProps {
  title: ReactNode
  subtitle?: ReactNode
  /** What leads back, and a photo: before the title. */
  start?: ReactNode
  /** Buttons at the end, the main one last. */
  children?: ReactNode
}

/** The head of a screen. */
export function Bar({ title, subtitle, start, children }: BarProps) {
  return (
    <header className="bar">
      {start}
      <div className="who">
        <h1>{title}</h1>
        {subtitle && <span>{subtitle}</span>}
      </div>
      <span className="grow" />
      {children}
    </header>
  )
}

interface Sign {
  icon: string
  /** Read aloud in place of the icon, and shown where the pointer rests. */
  label: string
}

/** A way back, or out, in the head of a screen. */
export const IconLink = ({ icon, label, href, ...attributes }: Sign & ComponentProps<'a'>) => (
  <a href={href} {...attributes} className="icon" aria-label={label} title={label}>
    <Icon name={icon} />
  </a>
)

/** A button in a screen's bar that has no room for its word. */
export const IconButton = ({ icon, label, ...attributes }: Sign & ComponentProps<'button'>) => (
  <button type="button" className="icon" aria-label={label} title={label} {...attributes}>
    <Icon name={icon} />
  </button>
)

interface CardProps {
  title?: ReactNode
  /** Beside the title. */
  actions?: ReactNode
  id?: string
  className?: string
  /** Lists and tables reach the edges of the card; anything else keeps a distance. */
  flush?: boolean
  children?: ReactNode
}

/** A part of a screen, with its own heading. */
export function Card({ title, actions, id, className, flush, children }: CardProps) {
  return (
    <section id={id} className={classNames('card', className)}>
      {(title || actions) && (
        <header>
          <h2 className="grow">{title}</h2>
          {actions}
        </header>
      )}
      {flush ? children : children && <div className="in stack">{children}</div>}
    </section>
  )
}

interface Tab {
  readonly key: string
  readonly label: ReactNode
  /** Such as the number of patients in it. */
  readonly note?: ReactNode
}

interface TabsProps {
  label: string
  tabs: readonly Tab[]
  current: string | null
  onChoose: (key: string) => void
}

/** Switches between the parts of a screen. */
export function Tabs({ label, tabs, current, onChoose }: TabsProps) {
  return (
    <nav className="tabs" aria-label={label}>
      {tabs.map(({ key, label: text, note }) => (
        <button
          key={key}
          type="button"
          aria-current={key === current ? 'true' : undefined}
          onClick={() => onChoose(key)}
        >
          {text}
          {note !== undefined && <span className="num"> {note}</span>}
        </button>
      ))}
    </nav>
  )
}
