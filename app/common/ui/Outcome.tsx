import type { ReactNode } from 'react'
import { Dialog } from './Dialog'
import './styles/outcome.css'

interface OutcomeProps {
  kind: 'good' | 'bad'
  /** What has happened. */
  text: string
  /** Why, and what to do now. */
  children?: ReactNode
  /** The buttons that lead on. */
  action?: ReactNode
}

/** Drawn without the icon font, which may be just what is missing or has been removed. */
const SIGNS = { good: 'M18 29l7 7 13-15', bad: 'M28 17v13m0 9v0' }

/**
 * How something has ended that took the whole page. Nothing is left behind it to go back to, so it cannot be closed.
 */
export function Outcome({ kind, text, children, action }: OutcomeProps) {
  return (
    <Dialog className="outcome" actions={action}>
      <svg className={kind} viewBox="0 0 56 56" aria-hidden="true">
        <path d={SIGNS[kind]} />
      </svg>
      <h1>{text}</h1>
      {children}
    </Dialog>
  )
}
