import type { Registrations } from '../page/createPage'
import { ConceptService } from './concepts/conceptService'
import { ConceptSetUiConfigService } from './concepts/conceptSetUiConfigService'
import { FormConditions } from './rules/formConditions'

/** What the observation forms bring to a page that shows them. */
export const conceptSetServices = {
  conceptService: ConceptService,
  conceptSetUiConfigService: ConceptSetUiConfigService,
  formConditions: FormConditions,
} satisfies Registrations

export type ConceptSetServices = {
  readonly [K in keyof typeof conceptSetServices]: InstanceType<(typeof conceptSetServices)[K]>
}
