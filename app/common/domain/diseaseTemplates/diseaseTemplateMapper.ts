import type { ObservationRecord } from '../../records/encounter'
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

  private mapTemplate(template: ServerObservationTemplate): ObservationTemplate {
    const isGrid = this.allConceptsConfig[template.concept.name]?.grid
    const shown = isGrid ? [] : this.observationMapper.map(template.zanvikObservations ?? [], this.allConceptsConfig)
    const mapped = new ObservationTemplate(template.concept, template.visitStartDate, shown)
    if (isGrid) mapped.value = this.observationMapper.getGridObservationDisplayValue(template)
    return mapped
  }
}
