/**
 * An address for every state of every page. `tools/checks/everyState.test.ts` holds it against the pages' own lists.
 */

export const BUILDS = ['tablet', 'browser app', 'online client'] as const
export type Build = (typeof BUILDS)[number]

export interface Stop {
  readonly page: 'start' | 'home' | 'offline' | 'registration' | 'clinical'
  readonly state: string
  /** Behind the "#". Words in capitals, such as PATIENT, stand for records of the hospital. */
  readonly address: string
  readonly builds: readonly Build[]
  /** Tells several addresses of one state apart. */
  readonly variant?: string
  /** A tab behind the "+", which no address opens. */
  readonly tab?: string
  /** Key of the answer of a state that needs what only the online client has. */
  readonly devicesSay?: string
  /** Key of what a device's state says while the server doesn't answer. All others open as ever. */
  readonly aloneSays?: string
  /** Where a state that only passes people on ends. */
  readonly leadsTo?: RegExp
  /** Another stop leads through this one. */
  readonly isOnTheWay?: boolean
}

const DEVICES = ['tablet', 'browser app'] as const
const PATIENT = '/default/patient/PATIENT'
const LAUNCHER = /home\/index.html#\/dashboard/
const LOGIN = /home\/index.html#\/login/

const of =
  (page: Stop['page'], builds: Stop['builds']) =>
  (state: string, address: string, more?: Partial<Stop>): Stop => ({ page, builds, state, address, ...more })
const clinical = of('clinical', BUILDS)
const registration = of('registration', DEVICES)
const home = of('home', DEVICES)
const setUp = of('offline', DEVICES)
const board = (name: string, address: string) =>
  clinical(`patient.dashboard.show.${name}`, `${PATIENT}/dashboard/${address}`)

export const stops: readonly Stop[] = [
  clinical('search.patientsearch', '/default/patient/search'),
  clinical('patient.dashboard.show', `${PATIENT}/dashboard`),
  board('observations', 'concept-set-group/observations'),
  board('diagnosis', 'diagnosis'),
  board('orders', 'orders'),
  board('treatment.page', 'treatment'),
  board('investigation', 'investigation'),
  board('disposition', 'disposition'),
  board('summary', 'consultation'),
  clinical('patient.dashboard.observation', `${PATIENT}/dashboard/observation/OBSERVATION`, {
    devicesSay: 'LOAD_NOT_ON_DEVICE_KEY',
  }),
  clinical('patient.dashboard.visit', `${PATIENT}/dashboard/visit/VISIT`),
  clinical('patient.dashboard.visitPrint', `${PATIENT}/dashboard/visit/VISIT/VISIT_TAB_GENERAL_KEY/print`),
  clinical('patient.visit.summaryprint', `${PATIENT}/latest-prescription-print`, {
    devicesSay: 'MEDICATION_ACTIVE_VISIT_UNKNOWN_KEY',
  }),
  clinical('patient.patientProgram.show', `${PATIENT}/consultationContext`),
  registration('search', '/search'),
  registration('patient.printSticker', '/patient/PATIENT/printSticker'),
  registration('patient.visit', '/patient/PATIENT/visit'),
  registration('patient.edit', '/patient/PATIENT'),
  registration('newpatient', '/patient/new'),
  home('dashboard', '/dashboard'),
  home('dashboard', '/dashboard', { builds: ['online client'], leadsTo: /patient\/search/ }),
  home('errorLog', '/errorLog'),
  home('changePassword', '/changePassword', { builds: BUILDS, aloneSays: 'SERVER_NOT_REACHED_KEY' }),
  home('uninstalled', '/uninstalled', { leadsTo: LAUNCHER }),
  setUp('initSync', '/initSync', { leadsTo: LAUNCHER, isOnTheWay: true }),
  setUp('scheduler', '/scheduler', { leadsTo: LAUNCHER }),
  home('login', '/login', { builds: BUILDS }),
  setUp('initScheduler', '/initScheduler', { leadsTo: LOGIN, isOnTheWay: true }),
  setUp('device', '/device/android', { builds: ['tablet'], leadsTo: LOGIN, isOnTheWay: true }),
  setUp('device', '/device/chrome-app', { builds: ['browser app'], leadsTo: LOGIN, isOnTheWay: true }),
  setUp('error', '/error'),
  { page: 'start', state: 'start', address: '', builds: DEVICES, leadsTo: LOGIN },
]

const tab = (title: string, patient: string) =>
  clinical('patient.dashboard.show', `/default/patient/${patient}/dashboard`, { tab: title, variant: title })

/** The sample configuration's other tabs, each with a patient who fills it. */
export const fullRecords: readonly Stop[] = [
  tab('Tuberculosis', 'PATIENT'),
  tab('Growth', 'CHILD'),
  tab('Trends', 'CHRONIC'),
  tab('Long-term care', 'CHRONIC'),
  tab('Ward', 'INPATIENT'),
  clinical('patient.dashboard.visit', '/default/patient/INPATIENT/dashboard/visit/STAY/VISIT_TAB_STAY_KEY', {
    variant: 'stay',
  }),
  tab('Prescription', 'CHRONIC'),
  clinical('patient.dashboard.show.treatment.page', '/default/patient/TREATED/dashboard/treatment', {
    variant: 'with drugs',
  }),
]

export const stopsOf = (build: Build) => stops.filter(({ builds }) => builds.includes(build))

/** Meets the same states with fewer pages to load. */
export const shortWayOf = (build: Build) => stopsOf(build).filter(({ isOnTheWay }) => !isOnTheWay)
