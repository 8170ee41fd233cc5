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
import { LoadConfigService } from './loadConfigService'
import { LocaleService } from './localeService'
import { LocationService } from './locationService'
import { ObservationsService } from './observationsService'
import { OfflineObservationsServiceStrategy } from './observationsServiceStrategy'
import { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'
import { OfflineLabOrderResultsService } from './offlineLabOrderResultsService'
import { OfflinePatientServiceStrategy } from './offlinePatientServiceStrategy'
import { OrderTypeService } from './orderTypeService'
import { PatientService } from './patientService'
import { PatientServiceStrategy } from './patientServiceStrategy'
import { AppInfoStrategy, DateTimeFormatter, OfflineLoggingService } from './platformUtilities'
import { TreatmentService } from './treatmentService'
import { VisitService } from './visitService'

/** The domain services over the local store, of the tablet and of the browser app. */
export const deviceStrategies = {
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
  observationsService: ObservationsService,
  observationsServiceStrategy: OfflineObservationsServiceStrategy,
  offlineEncounterServiceStrategy: OfflineEncounterServiceStrategy,
  offlineLabOrderResultsService: OfflineLabOrderResultsService,
  offlineLoggingService: OfflineLoggingService,
  offlinePatientServiceStrategy: OfflinePatientServiceStrategy,
  orderTypeService: OrderTypeService,
  patientService: PatientService,
  patientServiceStrategy: PatientServiceStrategy,
  treatmentService: TreatmentService,
  visitService: VisitService,
} satisfies Registrations & Record<keyof DomainServices, unknown>
