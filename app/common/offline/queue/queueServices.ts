/*
 * Offers `EventQueue` as the page registration `eventQueue`, with `satisfies` checking its shape
 * at compile time.
 */
import type { Registrations } from '../../page/createPage'
import { EventQueue } from './eventQueue'
import type { PushQueue } from './pushEvent'

export interface QueueServices {
  readonly eventQueue: PushQueue
}

export const queueServices = { eventQueue: EventQueue } satisfies Registrations
