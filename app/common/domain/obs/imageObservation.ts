import type { ObservationRecord } from '../../records/encounter'

/** A picture as the gallery takes it. */
export class ImageObservation {
  readonly concept: ObservationRecord['concept']
  readonly dateTime: unknown
  readonly provider: unknown

  constructor(readonly imageObservation: ObservationRecord) {
    this.concept = imageObservation.concept
    this.dateTime = imageObservation.observationDateTime
    // The server answers a list of them.
    this.provider = imageObservation.provider ?? (imageObservation.providers as readonly unknown[] | undefined)?.[0]
  }
}
