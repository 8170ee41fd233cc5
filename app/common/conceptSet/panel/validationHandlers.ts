import type { Validation } from '../form/validation'
import { isFormTemplate, type ObservationPageSection } from '../sections/observationPageSection'

/** Answers for all sections of the panel. Each that was opened is validated; only the open one's message goes on. */
export class ConceptSetGroupPanelViewValidationHandler {
  constructor(private readonly sections: readonly ObservationPageSection[]) {}

  validate(): Validation {
    let [allow, errorMessage] = [true, '']
    for (const section of this.sections) {
      // A data-defined form only gets its mark: it is for the save to refuse it, and one may leave it unfinished.
      if (isFormTemplate(section)) section.readBack()
      else if (section.validate()?.allow === false) allow = false
      if (section.klass === 'active') errorMessage = section.errorMessage ?? ''
    }
    return { allow, errorMessage }
  }
}
