import { model } from '../../page/model'
import type { NamedRecord } from '../../records/common'
import type { ObservationRecord } from '../../records/encounter'

/** A text that is saved as one observation of the encounter. */
export class Note {
  readonly uuid?: string
  value: string | undefined
  voided = false
  observationDateTime: unknown

  constructor(
    readonly concept: NamedRecord,
    saved?: ObservationRecord,
  ) {
    this.uuid = saved?.uuid
    this.value = saved?.value as string | undefined
    this.observationDateTime = saved?.observationDateTime
    model(this)
  }

  /** A changed note gets the time of its save. */
  write(text: string): void {
    this.value = text
    this.voided = false
    this.observationDateTime = null
  }

  toRecord(): ObservationRecord {
    const { concept, observationDateTime, uuid, value, voided } = this
    return { concept, observationDateTime, uuid, value, voided }
  }
}
