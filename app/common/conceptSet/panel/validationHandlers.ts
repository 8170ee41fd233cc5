import type { Validation } from '../form/validation'
import { isFormTemplate, type ObservationPageSection } from '../sections/observationPageSection'

/** After a refusal what is wrong must be there to be seen. */
function showLoaded(sections: readonly ObservationPageSection[]): void {
  for (const section of sections) if (section.isLoaded) section.show()
}

/** Answers for all sections of the panel. Each that was opened is validated; only the open one's message goes on. */
export class ConceptSetGroupPanelViewValidationHandler {
  constructor(private readonly sections: readonly ObservationPageSection[]) {}

  /** Gives it to the open section, in the place of the one it had. Dropped unless exactly one is open. */
  add(validation: () => Validation): void {
    const [open, other] = this.sections.filter(({ klass }) => klass === 'active')
    if (open && !other && !isFormTemplate(open)) open.validation = validation
  }

  validate(): Validation {
    let [allow, errorMessage] = [true, '']
    for (const section of this.sections) {
      // A data-defined form only gets its mark: it is for the save to refuse it, and one may leave it unfinished.
      if (isFormTemplate(section)) section.readBack()
      else if (section.validate()?.allow === false) allow = false
      if (section.klass === 'active') errorMessage = section.errorMessage ?? ''
    }
    if (!allow) showLoaded(this.sections)
    return { allow, errorMessage }
  }
}

/** Answers for forms that stand side by side, with the first message of any. */
export class ConceptSetGroupValidationHandler {
  private readonly validations: (() => Validation)[] = []

  constructor(private readonly sections: readonly ObservationPageSection[]) {}

  add(validation: () => Validation): void {
    this.validations.push(validation)
  }

  validate(): Validation {
    const answers = this.validations.map(validation => validation())
    const allow = answers.every(answer => answer.allow)
    if (!allow) showLoaded(this.sections)
    return { allow, errorMessage: answers.find(answer => answer.errorMessage)?.errorMessage ?? '' }
  }
}
