import type { ObservationRecord } from '../../records/encounter'
import { compareValues } from '../../util/compareValues'
import { ObservationValueMapper } from '../observationValueMapper'
import type { ConceptDisplay, DisplayEntry } from './observation'

const latest = (a: unknown, b: unknown) => (compareValues(b, a) > 0 ? b : a)

/** All answers to one question at one level, shown as one. */
export class MultiSelectObservation implements DisplayEntry {
  readonly type = 'multiSelect'
  readonly concept: ObservationRecord['concept']
  readonly encounterDateTime: unknown
  readonly providers: unknown
  readonly creatorName: unknown
  readonly observationDateTime: unknown
  readonly [field: string]: unknown

  constructor(
    readonly groupMembers: readonly [ObservationRecord, ...ObservationRecord[]],
    readonly conceptConfig: ConceptDisplay,
  ) {
    const [first] = groupMembers
    this.concept = first.concept
    this.encounterDateTime = first.encounterDateTime
    this.providers = first.providers
    this.creatorName = first.creatorName
    this.observationDateTime = groupMembers.map(({ observationDateTime }) => observationDateTime).reduce(latest)
  }

  isFormElement(): boolean {
    return true
  }

  getDisplayValue(): string {
    return this.groupMembers.map(ObservationValueMapper.getNameFor.Object).join(', ')
  }
}
