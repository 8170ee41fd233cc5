import type { LoginLocation } from '../common/records/metadata'

/** Locations in the order in which people look for them. */
export const byDisplay = (locations: readonly LoginLocation[]): LoginLocation[] =>
  [...locations].sort((one, other) => (one.display ?? '').localeCompare(other.display ?? ''))
