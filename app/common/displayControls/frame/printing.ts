import { createContext, useContext, useState } from 'react'
import { useServices } from '../../page/screen'
import type { PageSession } from '../../page/session'

export const PrintingContext = createContext<boolean | null>(null)

/**
 * Whether this is drawn for paper. The page's flag is up for the screen too while a print is made, so it is read once,
 * and what a control draws later follows the control.
 */
export function usePrinting(): boolean {
  const { session } = useServices<{ session: PageSession }>()
  const [whenMade] = useState(() => session.isBeingPrinted)
  return useContext(PrintingContext) ?? whenMade
}
