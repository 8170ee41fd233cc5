import type { ReactNode, Ref } from 'react'

/** A wide table whose first column stays in sight while the rest scrolls sideways. */
export const FixedFirstColumn = ({ ref, children }: { ref?: Ref<HTMLDivElement>; children: ReactNode }) => (
  <div className="table-responsive">
    <div ref={ref} className="table-responsive-fixedColumn">
      {children}
    </div>
  </div>
)
