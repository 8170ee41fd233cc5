import { randomUUID } from 'node:crypto'
import { Refusal } from '../http/answers'

/** Something that changed: its kind, its address, and the area whose devices hear of it (every device without one). */
interface LoggedEvent {
  readonly uuid: string
  readonly category: string
  readonly object: string
  readonly area?: string
}

export type Feed = 'patient' | 'encounter' | 'concepts' | 'forms' | 'address'

const pageSize = 100

/** What changed, in order, in one list for each address from which devices read it. */
export class EventLog {
  private readonly feeds: Record<Feed, LoggedEvent[]> = {
    patient: [],
    encounter: [],
    concepts: [],
    forms: [],
    address: [],
  }
  private readonly positions = new Map<string, number>()

  append(feed: Feed, event: Omit<LoggedEvent, 'uuid'> & { readonly uuid?: string }): void {
    const uuid = event.uuid ?? randomUUID()
    this.positions.set(uuid, this.feeds[feed].push({ ...event, uuid }))
  }

  uuidAt(feed: Feed, position: number): string | undefined {
    return this.feeds[feed][position]?.uuid
  }

  /** The events after the one that was read last, and how many there are in all. */
  after(feed: Feed, lastRead: string | undefined, areas: readonly string[]) {
    const start = lastRead ? this.positions.get(lastRead) : 0
    if (start === undefined) throw new Refusal(400, `There is no event ${lastRead}`)
    const heard = this.feeds[feed].slice(start).filter(({ area }) => !area || !areas.length || areas.includes(area))
    return {
      events: heard.slice(0, pageSize).map(({ uuid, category, object }) => ({ uuid, category, object })),
      pendingEventsCount: heard.length,
    }
  }
}
