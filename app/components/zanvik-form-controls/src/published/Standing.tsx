import type { ComponentType, ReactNode } from 'react'

/** Marks where the library's look begins on a page that is not ours, and takes no room itself. */
export const Standing = ({ children }: { children: ReactNode }) => (
  <div className="form-builder-standing" style={{ display: 'contents' }}>
    {children}
  </div>
)

/** The same component with the library's look around it. */
export function standing<Own extends (props: never) => ReactNode>(component: Own): Own {
  const Component = component as unknown as ComponentType<object>
  return ((props: object) => (
    <Standing>
      <Component {...props} />
    </Standing>
  )) as unknown as Own
}
