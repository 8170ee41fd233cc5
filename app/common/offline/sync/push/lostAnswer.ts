import { mergeServerAnswer } from '../../../domain/encounterMerge'
import type { EncounterTransaction } from '../../../records/encounter'
import type { SentOrders } from '../../queue/pushEvent'

interface Order {
  readonly uuid?: string | null
  readonly action?: string | null
  readonly previousOrderUuid?: string | null
  readonly concept?: { readonly uuid: string }
  readonly drug?: { readonly uuid: string } | null
  readonly drugNonCoded?: string | null
}

const meaningOf = ({ action, previousOrderUuid, concept, drug, drugNonCoded }: Order) =>
  JSON.stringify([action ?? 'NEW', previousOrderUuid ?? null, drug?.uuid ?? drugNonCoded ?? concept?.uuid])

/** Which of the orders that were sent the server has given an identifier that the device doesn't know. */
function arrived<T extends Order>(sent: readonly T[] = [], known: readonly T[] = [], atServer: readonly T[] = []): readonly T[] {
  const uuids = new Set(known.map(({ uuid }) => uuid))
  const unknown = atServer.filter(({ uuid }) => !uuids.has(uuid)).map(meaningOf)
  return sent.filter(order => {
    const place = order.uuid ? -1 : unknown.indexOf(meaningOf(order))
    if (place >= 0) unknown.splice(place, 1)
    return place >= 0
  })
}

/**
 * Takes in what an earlier post left at the server, when its answer never came. All that the server doesn't have stays to be sent,
 * as does everything that can be sent twice without harm.
 */
export function mergeLostAnswer(current: EncounterTransaction, sent: SentOrders, atServer: EncounterTransaction): EncounterTransaction {
  const taken = {
    orders: arrived(sent.orders, current.orders, atServer.orders),
    drugOrders: arrived(sent.drugOrders, current.drugOrders, atServer.drugOrders),
  }
  const open = Object.fromEntries(Object.entries(current).filter(([, value]) => value === null))
  return mergeServerAnswer(current, { ...open, ...taken } as unknown as EncounterTransaction, atServer)
}
