import { addressRoutes } from './addresses'
import { diagnosisRoutes } from './clinical/diagnoses'
import { diseaseTemplateRoutes } from './clinical/diseaseTemplates'
import { dispositionRoutes } from './clinical/dispositions'
import { documentRoutes } from './clinical/documents'
import { drugRoutes } from './clinical/drugs'
import { encounterRoutes } from './clinical/encounters'
import { laboratoryRoutes } from './clinical/laboratory'
import { observationRoutes } from './clinical/observations'
import { programRoutes } from './clinical/programs'
import { treatmentRoutes } from './clinical/treatment'
import { visitRoutes } from './clinical/visits'
import { conceptRoutes } from './concepts'
import { eventLogRoutes } from './eventLog'
import { locationRoutes } from './locations'
import { passwordRoutes } from './password'
import { patientListRoutes } from './patientLists'
import { patientSearchRoutes } from './patientSearch'
import { referenceRoutes } from './reference'
import { sessionRoutes } from './session'
import { summaryRoutes } from './summaries'
import { sampleFileRoutes } from './summaries/sampleFiles'
import { userRoutes } from './users'

/** The routes that need nothing but the hospital, in the order in which they are asked. */
export const areas = [
  sessionRoutes,
  userRoutes,
  passwordRoutes,
  locationRoutes,
  referenceRoutes,
  conceptRoutes,
  addressRoutes,
  eventLogRoutes,
  patientListRoutes,
  patientSearchRoutes,
  encounterRoutes,
  visitRoutes,
  observationRoutes,
  diagnosisRoutes,
  diseaseTemplateRoutes,
  dispositionRoutes,
  treatmentRoutes,
  drugRoutes,
  laboratoryRoutes,
  summaryRoutes,
  sampleFileRoutes,
  programRoutes,
  documentRoutes,
]
