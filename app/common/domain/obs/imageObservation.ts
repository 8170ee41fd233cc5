import type { ObservationRecord } from '../../records/encounter'

/** A picture as the gallery takes it. */
export class ImageObservation {
  readonly dateTime: unknown

  constructor(
    readonly imageObservation: ObservationRecord,
    readonly concept: ObservationRecord['concept'],
    readonly provider: unknown,
  ) {
    this.dateTime = imageObservation.observationDateTime
  }
}
