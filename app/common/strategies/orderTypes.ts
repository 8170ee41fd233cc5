/*
 * Gives the uuid of the first order type whose display is exactly the name, or undefined if none
 * matches.
 */
import type { NamedRecord } from '../records/common'

export const orderTypeUuid = (orderTypes: readonly NamedRecord[], name: string): string | undefined =>
  orderTypes.find(({ display }) => display === name)?.uuid
