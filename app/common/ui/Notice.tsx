import type { ReactNode } from 'react'
import { classNames } from './classNames'

interface NoticeProps {
  kind?: 'good' | 'wait' | 'bad'
  /** Read out as soon as it appears: at once (`alert`) or when there is a pause (`status`). */
  role?: 'alert' | 'status'
  /** Buttons beside the text. */
  actions?: ReactNode
  children: ReactNode
}

/** Something the person should know, where it matters. */
export function Notice({ kind, role, actions, children }: NoticeProps) {
  return (
    <div className={classNames('notice', kind)} role={role}>
      <div className="grow">{children}</div>
      {actions}
    </div>
  )
}
