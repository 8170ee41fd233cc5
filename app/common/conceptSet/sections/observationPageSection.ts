/*
 * Joins both kinds of template and tells them apart.
 */
import type { ConceptSetSection } from './conceptSetSection'
import type { ObservationForm } from './observationForm'

/** One observation template of a page. */
export type ObservationPageSection = ConceptSetSection | ObservationForm

/**
 * The key's presence decides, whatever its value.
 */
export const isFormTemplate = (section: ObservationPageSection): section is ObservationForm => 'formUuid' in section
