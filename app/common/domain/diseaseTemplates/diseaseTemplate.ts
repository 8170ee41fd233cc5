import { DateUtil } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import type { DisplayEntry } from '../obs/observation'

export interface TemplateConcept {
  readonly name: string
  readonly shortName?: string | null
  readonly conceptClass?: string
}

interface EncounterGroup {
  readonly encounterDateTime: string
  readonly observations: readonly DisplayEntry[]
}

/** Milliseconds, whether the server wrote a number or a date. */
const instant = (text: string) => Number(text) || Number(DateUtil.parse(text))

/** What one form of a disease template says, the newest encounter first. */
export class ObservationTemplate {
  readonly name: string
  readonly conceptClass?: string
  readonly label: string
  readonly encounters: readonly EncounterGroup[]
  /** The whole form on one line, where it is shown so. */
  value?: string

  constructor(
    concept: TemplateConcept,
    readonly visitStartDate: unknown,
    observations: readonly DisplayEntry[] = [],
  ) {
    this.name = concept.name
    this.conceptClass = concept.conceptClass
    this.label = concept.shortName || concept.name
    this.encounters = [...groupBy(observations, ({ encounterDateTime }) => String(encounterDateTime))]
      .map(([encounterDateTime, ofEncounter]) => ({ encounterDateTime, observations: ofEncounter }))
      .sort((a, b) => instant(b.encounterDateTime) - instant(a.encounterDateTime))
  }
}

/** The forms of one disease with what was recorded in them. */
export class DiseaseTemplate {
  readonly name: string
  readonly label: string

  constructor(
    concept: TemplateConcept,
    readonly obsTemplates: readonly ObservationTemplate[] = [],
  ) {
    this.name = concept.name
    this.label = concept.shortName || concept.name
  }

  notEmpty(): boolean {
    return this.obsTemplates.length > 0
  }
}
