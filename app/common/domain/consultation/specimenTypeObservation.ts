import type { NamedRecord } from '../../records/common'

interface Typed {
  type?: NamedRecord | null
  readonly dateCollected?: string | null
}

/** Lets answer buttons choose the type of a specimen, and remembers what the specimen was when it was read. */
export class SpecimenTypeObservation {
  readonly type: Typed['type']
  readonly dateCollected: Typed['dateCollected']

  constructor(
    private readonly specimen: Typed,
    readonly allSamples: readonly NamedRecord[] = [],
  ) {
    this.type = specimen.type
    this.dateCollected = specimen.dateCollected
  }

  getPossibleAnswers(): readonly NamedRecord[] {
    return this.allSamples
  }

  hasValueOf(answer: NamedRecord): boolean {
    return this.specimen.type?.uuid === answer.uuid
  }

  toggleSelection(answer: NamedRecord): void {
    this.specimen.type = this.hasValueOf(answer) ? null : answer
  }
}
