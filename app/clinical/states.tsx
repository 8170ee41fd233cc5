import { UIView } from '@uirouter/react'
import type { VisitHistory } from '../common/domain/visits/visitHistory'
import { openRecords } from '../common/offline/openRecords'
import { platform } from '../common/util/platform'
import { ClinicalConstants } from './constants'
import { boardStates, ConsultationHeader, consultationContext, PatientFrame } from './consultation/states'
import { homeLink, patientsLink } from './header/backLinks'
import { PatientListHeader } from './header/PatientListHeader'
import { PatientsList } from './patientList/PatientsList'
import { clinicalState, DASHBOARD, lazy, optionalText, PROGRAMS, SEARCH, step, VISIT } from './routing'
import { initialization } from './start/initialization'
import {
  checkEnrolment,
  dashboardInitialization,
  historyWithVisit,
  observationInitialization,
  type PatientContext,
  patientInitialization,
  visitHistoryInitialization,
  visitSummaryInitialization,
} from './start/patientInitialization'
import { treatmentStates } from './treatment/states'

export const FALLBACK_ROUTE = `/${ClinicalConstants.defaultExtensionName}${ClinicalConstants.patientsListUrl}`

/** What a device lacks for its start comes with a synchronisation, which the launcher offers. */
const retryAt = platform === 'web' ? undefined : homeLink.url

const openDatabases = step('offlineDb', [], services =>
  services.offlineService.isOfflineApp() ? openRecords(services) : undefined,
)
const startUp = (token: string) =>
  step(token, ['offlineDb'], (services, { configName }) => initialization(services, configName))

const retrospectiveIntialization = step('retrospectiveIntialization', [], ({ retrospectiveEntryService }) =>
  retrospectiveEntryService.initializeRetrospectiveEntry(),
)
const visitHistory = step('visitHistory', ['offlineDb'], (services, { patientUuid }) =>
  visitHistoryInitialization(services, patientUuid),
)

/** For a visit's own page these take the place of the patient's history and of the active visit's summary. */
const shownVisit = [
  step('visitHistory', ['visitHistory'], (services, parameters, known: VisitHistory) =>
    historyWithVisit(services, parameters, known),
  ),
  step('visitSummary', ['visitHistory'], (services, { visitUuid }) => visitSummaryInitialization(services, visitUuid)),
]

/** Two places for views, one above the other. */
const headerAndContent = (name: string) => () => (
  <>
    <UIView name={`${name}-header`} />
    <UIView name={`${name}-content`} />
  </>
)

const Child = () => <UIView />
const dashboardScreens = () => import('./dashboard/screens')
const visitScreens = () => import('./visit/screens')

export const states = [
  clinicalState({
    name: 'search',
    abstract: true,
    component: headerAndContent('patientSearchPage'),
    data: { backLinks: [homeLink], retryAt },
    resolve: [retrospectiveIntialization],
  }),
  clinicalState({
    name: SEARCH,
    url: '/:configName/patient/search',
    views: {
      'patientSearchPage-header': { component: PatientListHeader },
      'patientSearchPage-content': { component: PatientsList },
    },
    resolve: [openDatabases, startUp('initializeConfigs')],
  }),
  clinicalState({
    name: 'patient',
    abstract: true,
    url: '/:configName/patient/:patientUuid?encounterUuid&programUuid&enrollment',
    params: { encounterUuid: optionalText('active'), programUuid: optionalText(), enrollment: optionalText() },
    component: Child,
    data: { backLinks: [patientsLink], retryAt },
    resolve: [
      openDatabases,
      startUp('initialization'),
      step('patientContext', ['initialization'], (services, { patientUuid }) =>
        patientInitialization(services, patientUuid),
      ),
    ],
  }),
  clinicalState({
    name: 'patient.dashboard',
    abstract: true,
    component: PatientFrame,
    resolve: [
      visitHistory,
      retrospectiveIntialization,
      step('ownEnrolment', ['initialization'], checkEnrolment),
      consultationContext,
      step('dashboardConfig', ['patientContext'], (services, _, { patient }: PatientContext) =>
        dashboardInitialization(services, patient),
      ),
      step('visitSummary', ['visitHistory', 'initialization'], (services, _, { activeVisit }: VisitHistory) =>
        visitSummaryInitialization(services, activeVisit?.uuid),
      ),
      step('visitConfig', ['initialization'], ({ visitTabConfig }) => visitTabConfig.load()),
    ],
  }),
  clinicalState({
    name: DASHBOARD,
    url: '/dashboard?dateEnrolled&dateCompleted&currentTab',
    params: {
      dateEnrolled: optionalText(),
      dateCompleted: optionalText(),
      currentTab: { ...optionalText(), dynamic: true },
      dashboardCachebuster: null,
    },
    views: {
      'dashboard-header': { component: ConsultationHeader },
      'dashboard-content': { component: lazy(async () => (await dashboardScreens()).PatientDashboard) },
    },
  }),
  ...boardStates,
  clinicalState({
    name: 'patient.dashboard.observation',
    url: '/dashboard/observation/:observationUuid',
    data: { backLinks: [homeLink] },
    views: {
      'dashboard-header': { component: PatientListHeader },
      'dashboard-content': {
        component: lazy(async () => (await import('./dashboard/ObservationEdit')).ObservationEdit),
      },
    },
    resolve: [step('observation', ['initialization'], observationInitialization)],
  }),
  clinicalState({
    name: 'patient.patientProgram',
    abstract: true,
    component: headerAndContent('patientProgram'),
    resolve: [retrospectiveIntialization],
  }),
  clinicalState({
    name: PROGRAMS,
    url: '/consultationContext',
    views: {
      'patientProgram-header': { component: PatientListHeader },
      'patientProgram-content': {
        component: lazy(async () => (await import('./programs/ConsultationContext')).ConsultationContext),
      },
    },
    resolve: [visitHistory],
  }),
  ...treatmentStates,
  clinicalState({ name: 'patient.visit', abstract: true, component: Child, resolve: [visitHistory] }),
  clinicalState({
    name: VISIT,
    url: '/dashboard/visit/:visitUuid/:tab',
    params: { tab: { value: null, squash: true } },
    views: {
      'dashboard-header': { component: lazy(async () => (await visitScreens()).VisitHeader) },
      'dashboard-content': { component: lazy(async () => (await visitScreens()).Visit) },
    },
    resolve: shownVisit,
  }),
  clinicalState({
    name: 'patient.dashboard.visitPrint',
    url: '/dashboard/visit/:visitUuid/:tab/:print',
    views: { 'dashboard-content': { component: lazy(async () => (await visitScreens()).VisitPrint) } },
    resolve: shownVisit,
  }),
]
