import type { ReactNode } from 'react'
import { classNames } from './classNames'

/** A drawn sign beside a word; `name` is a class of the icon font, such as "fa-home". */
export function Icon({ name, className }: { name: string; className?: string }) {
  return <i className={classNames('fa', name, className)} aria-hidden="true" />
}

/** Shows that something is under way; the words beside it say what. */
export const Busy = () => <span className="busy" aria-hidden="true" />

/** Stands for the whole page until there is something to show. */
export const BusyPage = ({ children }: { children: ReactNode }) => (
  <main className="alone busy-page">
    <Busy />
    <div role="status">
      <h1>{children}</h1>
    </div>
  </main>
)
