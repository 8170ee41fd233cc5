import { useServices } from '../../page/screen'
import type { PageSession } from '../../page/session'

/** Whether this is drawn for paper. */
export const usePrinting = (): boolean => useServices<{ session: PageSession }>().session.isBeingPrinted
