import { type AwilixContainer, asFunction, asValue } from 'awilix'
import type { RuntimeServices } from '../common/appFramework/runtimeServices'
import { type ConceptSetServices, conceptSetServices } from '../common/conceptSet/conceptSetServices'
import { Identifiers } from '../common/domain/registration/identifiers'
import { OpenmrsPatientMapper } from '../common/domain/registration/openmrsPatientMapper'
import { Patient } from '../common/domain/registration/patient'
import type { PatientConfig } from '../common/domain/registration/patientConfig'
import type { StoreServices } from '../common/offline/store/storeServices'
import { SyncWatch } from '../common/offline/sync/job/syncWatch'
import type { Registrations } from '../common/page/createPage'
import type { PageServices } from '../common/page/services'
import type { PatientServiceStrategy } from '../common/strategies/device/patients/patientServiceStrategy'
import type { DomainServices } from '../common/strategies/domainServices'
import { DiagnosisService } from '../common/strategies/server/diagnosisService'
import type { SharedServices } from '../common/strategies/shared'
import type { Printer } from '../common/uiHelper/print/printer'
import type { UiHelperServices } from '../common/uiHelper/uiHelperServices'
import { AddressHierarchyService } from './address/addressHierarchyService'
import { inPassing } from './inPassing'
import { PatientAttributeService, PatientService } from './patient/patientService'
import { RegistrationCardPrinter } from './print/registrationCardPrinter'
import { registrationFileKinds } from './start/fileKinds'
import { Initialization } from './start/initialization'
import type { Settings } from './start/settings'

/** What only the clinical page shows. Both pages have patients, each in its own way. */
type OfClinicalPage =
  'diseaseTemplateService' | 'labOrderResultService' | 'orderTypeService' | 'patientService' | 'treatmentService'

/** What the screens of the registration page use. */
export interface RegistrationServices
  extends Omit<PageServices, 'session'>,
    RuntimeServices,
    UiHelperServices,
    ConceptSetServices,
    SharedServices,
    Omit<DomainServices, OfClinicalPage>,
    Pick<StoreServices, 'androidDbService' | 'offlineDbService' | 'offlineSearchDbService'> {
  readonly addressHierarchyService: AddressHierarchyService
  readonly identifiers: Identifiers
  readonly initialization: Initialization
  readonly loadPrinter: () => Promise<Printer>
  readonly offlineDbInitialization: () => Promise<string | undefined>
  readonly openmrsPatientMapper: OpenmrsPatientMapper
  readonly patient: Patient
  readonly patientAttributeService: PatientAttributeService
  readonly patientConfiguration: PatientConfig
  readonly patientService: PatientService
  readonly patientServiceStrategy: PatientServiceStrategy
  readonly preferences: Settings['preferences']
  readonly registrationCardPrinter: RegistrationCardPrinter
  readonly settings: Settings
  readonly syncWatch: SyncWatch
}

/** Every start-up replaces the settings, while services are made once: they get the current ones whenever they ask. */
const current = <T>(read: (settings: Settings) => T) =>
  asFunction(({ initialization }: RegistrationServices) => read(initialization.settings)).transient()

/** Only a card asks for diagnoses here, and it is printed without them when the server doesn't give them. */
const serverDiagnoses = ({ appService, constants, http }: RegistrationServices) =>
  new DiagnosisService({ appService, constants, http: inPassing(http) })

/** Only cards are drawn from markup here, so the page starts without its libraries. */
const printerLoader = (container: AwilixContainer) => async () =>
  (await import('./print/printing')).printerOf(container)

/** Comes after the device's strategies, of which it replaces two. */
export const registrationServices = {
  ...conceptSetServices,
  addressHierarchyService: AddressHierarchyService,
  diagnosisService: asFunction(serverDiagnoses).singleton(),
  fileKinds: asValue(registrationFileKinds),
  identifiers: Identifiers,
  initialization: Initialization,
  loadPrinter: { resolve: printerLoader },
  openmrsPatientMapper: OpenmrsPatientMapper,
  patient: Patient,
  patientAttributeService: PatientAttributeService,
  patientConfiguration: current(settings => settings.patientConfiguration),
  patientService: PatientService,
  preferences: current(settings => settings.preferences),
  registrationCardPrinter: RegistrationCardPrinter,
  settings: current(settings => settings),
  syncWatch: SyncWatch,
} satisfies Registrations
