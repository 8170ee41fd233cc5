import type { Registrations } from '../../page/createPage'
import { sharedServices } from '../shared'
import { ConceptSetService } from './conceptSetService'
import { ConfigurationService } from './configurationService'
import { EncounterService } from './encounterService'
import { ObservationsService } from './findings/observationsService'
import { OfflineObservationsServiceStrategy } from './findings/observationsServiceStrategy'
import { FormService } from './formService'
import { LoadConfigService } from './loadConfigService'
import { LocaleService } from './localeService'
import { LocationService } from './locationService'
import { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'
import { OfflinePatientServiceStrategy } from './patients/offlinePatientServiceStrategy'
import { PatientService } from './patients/patientService'
import { PatientServiceStrategy } from './patients/patientServiceStrategy'
import { AppInfoStrategy, DateTimeFormatter, OfflineLoggingService } from './platformUtilities'
import { VisitService } from './visitService'

/** The domain services over the local store that every page with patients needs. */
export const deskStrategies = {
  ...sharedServices,
  DateTimeFormatter,
  appInfoStrategy: AppInfoStrategy,
  conceptSetService: ConceptSetService,
  configurationService: ConfigurationService,
  encounterService: EncounterService,
  formService: FormService,
  loadConfigService: LoadConfigService,
  localeService: LocaleService,
  locationService: LocationService,
  observationsService: ObservationsService,
  observationsServiceStrategy: OfflineObservationsServiceStrategy,
  offlineEncounterServiceStrategy: OfflineEncounterServiceStrategy,
  offlineLoggingService: OfflineLoggingService,
  offlinePatientServiceStrategy: OfflinePatientServiceStrategy,
  patientService: PatientService,
  patientServiceStrategy: PatientServiceStrategy,
  visitService: VisitService,
} satisfies Registrations
