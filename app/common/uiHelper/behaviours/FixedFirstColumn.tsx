import type { ReactNode, Ref } from 'react'

/** A wide table whose first column stays in sight while the rest scrolls sideways. */
export const FixedFirstColumn = ({ ref, children }: { ref?: Ref<HTMLDivElement>; children: ReactNode }) => (
  <div className="table-responsive">
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll only what has the focus. */}
    <div ref={ref} className="table-responsive-fixedColumn" tabIndex={0}>
      {children}
    </div>
  </div>
)
