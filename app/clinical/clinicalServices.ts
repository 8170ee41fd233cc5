import { asValue } from 'awilix'
import type { RuntimeServices } from '../common/appFramework/runtimeServices'
import { type ConceptSetServices, conceptSetServices } from '../common/conceptSet/conceptSetServices'
import { displayControlServices } from '../common/displayControls/displayControlServices'
import type { StoreServices } from '../common/offline/store/storeServices'
import type { SyncServices } from '../common/offline/sync/syncServices'
import type { Registrations } from '../common/page/createPage'
import type { PageServices } from '../common/page/services'
import type { DomainServices } from '../common/strategies/domainServices'
import type { SharedServices } from '../common/strategies/shared'
import { type DrugServices, drugServices } from '../common/strategies/shared/drugServices'
import { ProgramService } from '../common/strategies/shared/programService'
import { type PrinterServices, printerServices } from '../common/uiHelper/print/printerServices'
import type { UiHelperServices } from '../common/uiHelper/uiHelperServices'
import { ClinicalAppConfigService } from './clinicalAppConfigService'
import { ConsultationGuard } from './consultation/consultationGuard'
import { clinicalFileKinds } from './settings/fileKinds'
import { ClinicalController } from './start/clinicalController'
import { ClinicalDashboardConfigService } from './tabs/clinicalDashboardConfig'
import { VisitTabConfigService } from './tabs/visitTabConfig'
import { VisitActionsService } from './treatment/print/visitActionsService'
import { UrlHelper } from './urlHelper'
import { PatientVisitHistoryService } from './visit/patientVisitHistoryService'

/** What the screens of the clinical page use. The online client has neither store nor synchronisation. */
export interface ClinicalServices
  extends Omit<PageServices, 'session'>,
    RuntimeServices,
    UiHelperServices,
    PrinterServices,
    ConceptSetServices,
    DomainServices,
    DrugServices,
    SharedServices,
    Pick<StoreServices, 'androidDbService' | 'offlineDbService' | 'offlineSearchDbService'>,
    Pick<SyncServices, 'syncWatch'> {
  readonly offlineDbInitialization: () => Promise<string | undefined>
  readonly clinicalAppConfigService: ClinicalAppConfigService
  readonly clinicalController: ClinicalController
  readonly clinicalDashboardConfig: ClinicalDashboardConfigService
  readonly consultationGuard: ConsultationGuard
  readonly patientVisitHistoryService: PatientVisitHistoryService
  readonly programService: ProgramService
  readonly urlHelper: UrlHelper
  readonly visitActionsService: VisitActionsService
  readonly visitTabConfig: VisitTabConfigService
}

/** The page's own services, on every platform. */
export const clinicalServices = {
  ...printerServices,
  ...conceptSetServices,
  ...drugServices,
  ...displayControlServices,
  clinicalAppConfigService: ClinicalAppConfigService,
  clinicalController: ClinicalController,
  clinicalDashboardConfig: ClinicalDashboardConfigService,
  consultationGuard: ConsultationGuard,
  fileKinds: asValue(clinicalFileKinds),
  patientVisitHistoryService: PatientVisitHistoryService,
  programService: ProgramService,
  urlHelper: UrlHelper,
  visitActionsService: VisitActionsService,
  visitTabConfig: VisitTabConfigService,
} satisfies Registrations
