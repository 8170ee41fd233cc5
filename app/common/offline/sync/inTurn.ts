import { whileLocked } from '../../util/calls/locks'

/** The synchronisations of a device take turns, on whichever page and in whichever window they begin. */
export const inTurn = <T>(work: () => Promise<T>): Promise<T> =>
  whileLocked('Zanvik synchronisation', 'exclusive', work)
