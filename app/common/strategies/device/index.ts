import type { Registrations } from '../../page/createPage'
import type { DomainServices } from '../domainServices'
import { sharedServices } from '../shared'
import { ConceptSetService } from './conceptSetService'
import { ConfigurationService } from './configurationService'
import { DiagnosisService } from './diagnosisService'
import { DiseaseTemplateService } from './diseaseTemplateService'
import { EncounterService } from './encounterService'
import { LabOrderResultService } from './findings/labOrderResultService'
import { ObservationsService } from './findings/observationsService'
import { OfflineObservationsServiceStrategy } from './findings/observationsServiceStrategy'
import { OfflineLabOrderResultsService } from './findings/offlineLabOrderResultsService'
import { FormService } from './formService'
import { LoadConfigService } from './loadConfigService'
import { LocaleService } from './localeService'
import { LocationService } from './locationService'
import { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'
import { OrderTypeService } from './orderTypeService'
import { OfflinePatientServiceStrategy } from './patients/offlinePatientServiceStrategy'
import { PatientService } from './patients/patientService'
import { PatientServiceStrategy } from './patients/patientServiceStrategy'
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
