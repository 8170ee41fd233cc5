import type { ObservationRecord } from '../../records/encounter'
import { groupBy } from '../../util/groupBy'
import { type ConceptDisplays, ObservationMapper } from '../obs/observationMapper'
import { DiseaseTemplate, ObservationTemplate, type TemplateConcept } from './diseaseTemplate'

interface ServerObservationTemplate {
  readonly concept: TemplateConcept
  readonly visitStartDate?: unknown
  readonly zanvikObservations?: readonly ObservationRecord[] | null
}

export interface ServerDiseaseTemplate {
  readonly concept: TemplateConcept
  readonly observationTemplates?: readonly ServerObservationTemplate[]
}

export class DiseaseTemplateMapper {
  private readonly observationMapper = new ObservationMapper()

  constructor(private readonly allConceptsConfig: ConceptDisplays) {}

  map({ concept, observationTemplates }: ServerDiseaseTemplate): DiseaseTemplate {
    return new DiseaseTemplate(
      concept,
      (observationTemplates ?? []).map(template => this.mapTemplate(template)),
    )
  }

  private mapTemplate({ concept, visitStartDate, zanvikObservations }: ServerObservationTemplate): ObservationTemplate {
    const records = zanvikObservations ?? []
    if (this.allConceptsConfig[concept.name]?.grid) {
      const members = records.flatMap(each => (each.groupMembers?.length ? each.groupMembers : each))
      const value = this.observationMapper.getGridObservationDisplayValue({ zanvikObservations: members })
      return Object.assign(new ObservationTemplate(concept, visitStartDate), { value })
    }
    const ofEncounters = [...groupBy(records, ({ encounterDateTime }) => encounterDateTime).values()]
    const shown = ofEncounters.flatMap(each => this.observationMapper.map(each, this.allConceptsConfig))
    return new ObservationTemplate(concept, visitStartDate, shown)
  }
}
