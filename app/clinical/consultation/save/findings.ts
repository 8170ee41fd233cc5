import { asRecorded } from '../../../common/conceptSet/sections/sectionValues'
import type { Consultation, FormSection } from '../../../common/domain/consultation/consultation'
import { ObservationFilter, type ObservationSource } from '../../../common/domain/observationFilter'
import type { ObservationRecord } from '../../../common/records/encounter'

function valuesOf(form: FormSection, { selectedObsTemplates }: Consultation) {
  if (form.component) return form.component.getValue().observations
  return selectedObsTemplates.includes(form) ? form.observations : []
}

/**
 * The records of a consultation's observations: empty new ones left out, emptied saved ones voided. Data-defined forms
 * see to that themselves, and what they hold now takes the place of what was saved of them.
 */
export function findingsOf(
  consultation: Consultation,
  observations: readonly ObservationSource[] = consultation.observations,
): ObservationRecord[] {
  const { observationForms } = consultation
  const filtered = new ObservationFilter().filter(observations)
  if (!observationForms) return filtered
  const ofForms = observationForms.flatMap(form => valuesOf(form, consultation)) as ObservationRecord[]
  return [...filtered.filter(({ formNamespace }) => !formNamespace), ...ofForms.map(asRecorded)]
}
