import { type PatientDisplayRecord, patientMapperOf } from '../../common/domain/patient/patientMapper'
import type { VisitHistory } from '../../common/domain/visits/visitHistory'
import { HttpFailure } from '../../common/page/http/http'
import type { EncounterTransaction, ObservationRecord } from '../../common/records/encounter'
import { VisitSummary, type VisitSummaryRecord } from '../../common/uiHelper/display/visitSummary'
import { isNotOnDevice, known } from '../../common/util/calls/notOnDevice'
import type { ClinicalParameters } from '../clinicalParameters'
import type { ClinicalServices } from '../clinicalServices'
import type { ClinicalDashboardConfig } from '../tabs/clinicalDashboardConfig'
import type { VisitTabConfig } from '../tabs/visitTabConfig'
import { NotOpened, saying } from './notOpened'

export interface PatientContext {
  readonly patient: PatientDisplayRecord
}

/** What the screens below the state "patient.dashboard" are given. */
export interface PatientInputs {
  readonly patientContext: PatientContext
  readonly visitHistory: VisitHistory
  /** Of the active visit, if there is one; on a visit's page, of that visit. */
  readonly visitSummary?: VisitSummary
  readonly dashboardConfig: ClinicalDashboardConfig
  readonly visitConfig: VisitTabConfig
}

export async function patientInitialization(services: ClinicalServices, patientUuid: string): Promise<PatientContext> {
  const { data } = await services.patientService.getPatient(patientUuid).catch(saying('PATIENT_NOT_ON_DEVICE_KEY'))
  return { patient: patientMapperOf(services).map(data) }
}

/** A device opens a record without the server, so it neither waits long for it nor goes to the login for it. */
const IN_PASSING = { timeout: 3000, expected: [401, 403] }

/**
 * Asked for what an enrolment holds, the server answers whoever the patient is; and a consultation is saved with the
 * enrolment of its address. A device keeps no enrolments: it refuses one only when the server has denied it.
 */
export async function checkEnrolment(
  { offlineService, programService }: ClinicalServices,
  { enrollment, patientUuid }: ClinicalParameters,
): Promise<void> {
  if (!enrollment) return
  const isDevice = offlineService.isOfflineApp()
  const mayOpen = await programService
    .isEnrolmentOf(patientUuid, enrollment, isDevice ? IN_PASSING : undefined)
    .catch(failure => {
      if (isDevice && failure instanceof HttpFailure) return true
      throw failure
    })
  if (!mayOpen) throw new NotOpened('ENROLMENT_NOT_FOUND_KEY')
}

export async function visitHistoryInitialization(services: ClinicalServices, patientUuid: string) {
  const { locationService, patientVisitHistoryService, sessionService } = services
  const loginLocationUuid = sessionService.getLoginLocationUuid()
  const visitLocation = loginLocationUuid ? await locationService.getVisitLocation(loginLocationUuid) : undefined
  return patientVisitHistoryService.getVisitHistory(patientUuid, visitLocation?.data?.uuid)
}

/**
 * The patient's history with the visit of an address in it, which may have begun since the history was read. Another
 * patient's visit never opens under this one's name.
 */
export async function historyWithVisit(
  services: ClinicalServices,
  { patientUuid, visitUuid }: ClinicalParameters,
  loaded: VisitHistory,
): Promise<VisitHistory> {
  const holdsVisit = ({ visits }: VisitHistory) => visits.some(({ uuid }) => uuid === visitUuid)
  const history = holdsVisit(loaded) ? loaded : await visitHistoryInitialization(services, patientUuid)
  if (holdsVisit(history)) return history
  throw new NotOpened(services.offlineService.isOfflineApp() ? 'VISIT_NOT_ON_DEVICE_KEY' : 'VISIT_NOT_FOUND_KEY')
}

export async function visitSummaryInitialization({ visitService }: ClinicalServices, visitUuid: string | undefined) {
  if (!visitUuid) return undefined
  const { data } = await visitService.getVisitSummary(visitUuid).catch(saying('VISIT_NOT_ON_DEVICE_KEY'))
  return new VisitSummary(data as VisitSummaryRecord)
}

/** The encounter of an address, if it is this patient's. */
export async function namedEncounter(
  { encounterService }: ClinicalServices,
  patientUuid: string,
  encounterUuid: string,
) {
  const answer = await encounterService.findByEncounterUuid(encounterUuid)
  if (isNotOnDevice(answer)) throw new NotOpened('ENCOUNTER_NOT_ON_DEVICE_KEY')
  const encounter = answer.data as EncounterTransaction
  if (encounter.patientUuid !== patientUuid) throw new NotOpened('ENCOUNTER_OF_ANOTHER_PATIENT_KEY')
  return encounter
}

/** An observation doesn't say whose it is; its encounter does. */
export async function observationInitialization(
  services: ClinicalServices,
  { patientUuid, observationUuid = '' }: ClinicalParameters,
) {
  const { data } = known(await services.observationsService.getByUuid(observationUuid))
  await namedEncounter(services, patientUuid, String((data as ObservationRecord).encounterUuid))
  return data
}

/** Loads the dashboards, and notes the patient among those whom the user has seen of late. */
export async function dashboardInitialization(services: ClinicalServices, patient: PatientDisplayRecord) {
  const dashboardConfig = await services.clinicalDashboardConfig.load()
  const viewed = { uuid: patient.uuid, name: patient.name, identifier: patient.identifier ?? '' }
  services.session.currentUser?.addToRecentlyViewed(viewed, dashboardConfig.getMaxRecentlyViewedPatients())
  await services.userService.savePreferences()
  return dashboardConfig
}
