import type { Registrations } from '../page/createPage'
import { ConceptService } from './concepts/conceptService'
import { ConceptSetUiConfigService } from './concepts/conceptSetUiConfigService'
import { KnownConcepts } from './concepts/knownConcepts'
import { FormConditions } from './rules/formConditions'
import type { ConceptSetSectionServices } from './sections/conceptSetSection'
import { FormDefinitions } from './sections/formDefinitions'
import type { ObservationFormServices } from './sections/observationForm'

/** What the observation forms bring to a page that shows them. */
export const conceptSetServices = {
  conceptService: ConceptService,
  conceptSetUiConfigService: ConceptSetUiConfigService,
  formConditions: FormConditions,
  formDefinitions: FormDefinitions,
  knownConcepts: KnownConcepts,
} satisfies Registrations

export type ConceptSetServices = {
  readonly [K in keyof typeof conceptSetServices]: InstanceType<(typeof conceptSetServices)[K]>
}

/** All that a screen hands to the forms and sections that it makes. */
export type FormHostServices = ConceptSetSectionServices & ObservationFormServices
