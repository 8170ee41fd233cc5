import type { Registrations } from '../../page/createPage'
import type { DomainServices } from '../domainServices'
import { deskStrategies } from './deskStrategies'
import { DiagnosisService } from './diagnosisService'
import { DiseaseTemplateService } from './diseaseTemplateService'
import { LabOrderResultService } from './findings/labOrderResultService'
import { OfflineLabOrderResultsService } from './findings/offlineLabOrderResultsService'
import { OrderTypeService } from './orderTypeService'
import { TreatmentService } from './treatmentService'

/** The domain services over the local store, of the tablet and of the browser app. */
export const deviceStrategies = {
  ...deskStrategies,
  diagnosisService: DiagnosisService,
  diseaseTemplateService: DiseaseTemplateService,
  labOrderResultService: LabOrderResultService,
  offlineLabOrderResultsService: OfflineLabOrderResultsService,
  orderTypeService: OrderTypeService,
  treatmentService: TreatmentService,
} satisfies Registrations & Record<keyof DomainServices, unknown>
