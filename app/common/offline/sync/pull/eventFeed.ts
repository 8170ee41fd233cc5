import { failureStatus } from '../../../page/http/http'
import type { Marker } from '../../../records/metadata'
import { logErrorAnswer } from '../download'
import type { EventPage, LogEvent } from '../eventLogService'
import type { PullServices } from './pullServices'

/** A server that was restored from a backup refuses a place in its log that it no longer knows. */
export const isUnknownPlace = (failure: unknown) => failureStatus(failure) === 400

/** The events of a category after its marker, page by page. */
export class EventFeed {
  /** The last event that was handed out. */
  last: string | null
  /** Why a page could not be had. */
  pageFailure: unknown
  /** How many events the progress still counts on, beyond those handed out. */
  private announced = 0

  constructor(
    private readonly services: PullServices,
    private readonly marker: Marker,
  ) {
    this.last = marker.lastReadEventUuid
  }

  async *events(): AsyncGenerator<LogEvent> {
    let start: string | null
    // A page of events without identifiers leads to no next one: it would be answered again for ever.
    do {
      start = this.last
      for (const event of await this.nextPage()) yield this.pass(event)
    } while (this.last !== start)
  }

  private pass(event: LogEvent): LogEvent {
    const { markerName } = this.marker
    if (!event.uuid && this.last)
      throw new Error(
        `Event identifier is null or undefined. Can not override last read event for category - ${markerName}`,
      )
    this.last = event.uuid ?? null
    return event
  }

  private async nextPage(): Promise<readonly LogEvent[]> {
    const page = await this.ask().catch(failure => this.askAnew(failure))
    const events = page?.events ?? []
    const left = events.length && Math.max(events.length, page?.pendingEventsCount ?? 0)
    this.services.initSyncInfo.expectMore(this.marker.markerName, left - this.announced)
    this.announced = left - events.length
    return events
  }

  /** From a place that the server no longer knows nothing can be read on. Only from the first event is nothing missed. */
  private async askAnew(failure: unknown): Promise<EventPage | null | undefined> {
    const { lastReadEventUuid } = this.marker
    if (!isUnknownPlace(failure) || !lastReadEventUuid || this.last !== lastReadEventUuid) throw failure
    await logErrorAnswer(this.services.loggingService, failure)
    this.last = null
    return this.ask()
  }

  private async ask(): Promise<EventPage | null | undefined> {
    const { markerName, filters } = this.marker
    try {
      return (await this.services.eventLogService.getEventsFor(markerName, { filters, lastReadEventUuid: this.last }))
        .data
    } catch (failure) {
      this.pageFailure = failure
      throw failure
    }
  }
}
