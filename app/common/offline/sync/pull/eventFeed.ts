import type { Marker } from '../../../records/metadata'
import type { EventPage, LogEvent } from '../eventLogService'
import type { PullServices } from './pullServices'

/** The events of a category after its marker, page by page. */
export class EventFeed {
  last: string | null
  /** Why a page could not be had. */
  failure: unknown

  constructor(
    private readonly services: PullServices,
    private readonly marker: Marker,
  ) {
    this.last = marker.lastReadEventUuid
  }

  async *events(): AsyncGenerator<LogEvent> {
    const category = this.marker.markerName
    let read = 0
    for (;;) {
      const { events, pendingEventsCount } = await this.nextPage()
      if (!events?.length) return
      this.services.initSyncInfo.expect(category, pendingEventsCount ?? events.length, read)
      const before = this.last
      for (const event of events) {
        if (!event.uuid && this.last) throw new Error(`Event identifier is null or undefined. Can not override last read event for category - ${category}`)
        this.last = event.uuid ?? null
        read++
        yield event
      }
      if (this.last === before) return
    }
  }

  private async nextPage(): Promise<EventPage> {
    const { markerName, filters } = this.marker
    try {
      return (await this.services.eventLogService.getEventsFor(markerName, { filters, lastReadEventUuid: this.last })).data ?? {}
    } catch (failure) {
      this.failure = failure
      throw failure
    }
  }
}
