import type { SectionRule } from '../../common/appFramework/dynamicResourceLoader'
import type { PatientForm } from '../../common/domain/registration/patient'
import type { AttributeSection } from '../../common/domain/registration/patientConfig'
import { snapshotOf } from '../../common/domain/registration/snapshot'
import { model } from '../../common/page/model'

const hasValue = (value: unknown) => value !== undefined && value !== null && value !== ''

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
  patient: PatientForm,
): NonNullable<ReturnType<SectionRule>> {
  try {
    const answer = rule(snapshotOf(patient)) ?? {}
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
