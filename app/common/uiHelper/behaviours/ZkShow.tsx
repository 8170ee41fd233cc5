import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { useServices } from '../../page/screen'
import type { PageSession } from '../../page/session'

/** Content that is hidden on the screen while the value is false. A print always shows it. */
export const ZkShow = observer(({ when, children }: { when: unknown; children: ReactNode }) => {
  const { session } = useServices<{ session: PageSession }>()
  return <div hidden={!when && !session.isBeingPrinted}>{children}</div>
})
