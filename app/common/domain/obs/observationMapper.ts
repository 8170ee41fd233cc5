import type { ObservationRecord } from '../../records/encounter'
import { groupBy } from '../../util/groupBy'
import { GridObservation, gridText } from './gridObservation'
import { MultiSelectObservation } from './multiSelectObservation'
import { type ConceptDisplay, type DisplayEntry, Observation } from './observation'
import { ObservationUtil } from './observationUtil'

/** Display settings by concept name. */
export type ConceptDisplays = Readonly<Record<string, ConceptDisplay>>
type Records = readonly (ObservationRecord | readonly ObservationRecord[])[]

/** Turns saved observations into what the displays show. */
export class ObservationMapper {
  /** With `dontSortByObsDateTime` the list may hold lists. */
  map(observations: Records, conceptsConfig: ConceptDisplays = {}, dontSortByObsDateTime = false): DisplayEntry[] {
    return this.fold(this.wrap(observations, conceptsConfig, dontSortByObsDateTime), conceptsConfig)
  }

  getGridObservationDisplayValue({
    zanvikObservations,
  }: {
    readonly zanvikObservations?: readonly ObservationRecord[] | null
  }): string {
    return gridText(zanvikObservations ?? [], value => (value === true ? 'Yes' : 'No'))
  }

  private wrap(records: Records, conceptsConfig: ConceptDisplays, unsorted: boolean): Observation[] {
    const list = records.flat() as ObservationRecord[]
    return (unsorted ? list : ObservationUtil.sortSameConceptsWithObsDateTime(list)).map(record => {
      const observation = new Observation(record, conceptsConfig[String(record.concept.name)])
      if (record.groupMembers) observation.groupMembers = this.wrap(record.groupMembers, conceptsConfig, unsorted)
      return observation
    })
  }

  /** All observations of a concept stand together at the place of its first one, or become one entry. */
  private fold(level: readonly Observation[], conceptsConfig: ConceptDisplays): DisplayEntry[] {
    return [...groupBy(level, ({ concept }) => concept.name).values()].flatMap((ofConcept): readonly DisplayEntry[] => {
      const [first, ...others] = ofConcept
      if (!first) return []
      if (first.conceptConfig.multiSelect) return [new MultiSelectObservation([first, ...others], first.conceptConfig)]
      if (first.conceptConfig.grid) return ofConcept.map(group => new GridObservation(group, group.conceptConfig))
      for (const observation of ofConcept)
        observation.groupMembers = this.fold((observation.groupMembers ?? []) as Observation[], conceptsConfig)
      return ofConcept
    })
  }
}
