import type { SectionRule } from '../../common/appFramework/dynamicResourceLoader'
import type { ChosenConcept } from '../../common/domain/registration/attributeFormatter'
import type { PatientForm } from '../../common/domain/registration/patient'
import type { AttributeSection } from '../../common/domain/registration/patientConfig'
import { model } from '../../common/page/model'

/** An answer that was taken back leaves a choice without a concept. */
export const hasValue = (value: unknown) => (value ?? '') !== '' && (value as ChosenConcept).conceptUuid !== null

export class FormSection {
  /** A rule of the implementation may take it off the form. */
  canShow = true
  expand: boolean

  constructor(
    readonly settings: AttributeSection,
    patient: PatientForm,
  ) {
    this.expand = settings.expanded || settings.attributes.some(({ name }) => hasValue(patient[name]))
    model(this, { settings: false })
  }

  get isShown(): boolean {
    return this.canShow && Boolean(this.settings.title || this.settings.translationKey)
  }
}

/** Answers what the rule has. One that fails is reported and changes nothing: the clerk can go on. */
export function applyRule(
  rule: SectionRule,
  sections: readonly FormSection[],
  patient: Readonly<Record<string, unknown>>,
): NonNullable<ReturnType<SectionRule>> {
  try {
    const answer = rule(patient) ?? {}
    const { show, hide } = answer
    for (const section of sections) {
      if (show?.includes(section.settings.key)) Object.assign(section, { canShow: true, expand: true })
      if (hide?.includes(section.settings.key)) section.canShow = false
    }
    return answer
  } catch (failure) {
    reportError(failure)
    return {}
  }
}
