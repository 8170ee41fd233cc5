import type { GroupedWrite, LocalStore } from './localStore'

/** A call of the store that is carried out together with others. */
export const grouped = <K extends GroupedWrite['operation']>(
  operation: K,
  ...args: Parameters<LocalStore[K]>
): GroupedWrite => ({ operation, args }) as unknown as GroupedWrite
