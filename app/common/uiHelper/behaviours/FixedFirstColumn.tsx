import type { ReactNode } from 'react'

/** A wide table whose first column stays in sight while the rest scrolls sideways. */
export const FixedFirstColumn = ({ children }: { children: ReactNode }) => (
  <div className="table-responsive">
    <div className="table-responsive-fixedColumn">{children}</div>
  </div>
)
