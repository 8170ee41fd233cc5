import type { Registrations } from '../../page/createPage'
import type { DomainServices } from '../domainServices'
import { sharedServices } from '../shared'
import { ConceptSetService } from './conceptSetService'
import { ConfigurationService } from './configurationService'
import { DiagnosisService } from './diagnosisService'
import { DiseaseTemplateService } from './diseaseTemplateService'
import { EncounterService } from './encounterService'
import { FormService } from './formService'
import { LabOrderResultService } from './labOrderResultService'
import { LocaleService } from './localeService'
import { LocationService } from './locationService'
import { ObservationsService } from './observationsService'
import { OrderTypeService } from './orderTypeService'
import { PatientService } from './patientService'
import { AppInfoStrategy, DateTimeFormatter, LoadConfigService, LoggingService } from './platformUtilities'
import { TreatmentService } from './treatmentService'
import { VisitService } from './visitService'

/** The domain services over HTTP, of the online client. */
export const serverStrategies = {
  ...sharedServices,
  DateTimeFormatter,
  appInfoStrategy: AppInfoStrategy,
  conceptSetService: ConceptSetService,
  configurationService: ConfigurationService,
  diagnosisService: DiagnosisService,
  diseaseTemplateService: DiseaseTemplateService,
  encounterService: EncounterService,
  formService: FormService,
  labOrderResultService: LabOrderResultService,
  loadConfigService: LoadConfigService,
  localeService: LocaleService,
  locationService: LocationService,
  loggingService: LoggingService,
  observationsService: ObservationsService,
  orderTypeService: OrderTypeService,
  patientService: PatientService,
  treatmentService: TreatmentService,
  visitService: VisitService,
} satisfies Registrations & Record<keyof DomainServices, unknown>
