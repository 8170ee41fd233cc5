/**
 * An address for every state of every page. `tools/checks/everyState.test.ts` holds it against the pages' own lists.
 */

/** The tablet has the states of the browser app. */
export type Build = 'browser' | 'web'

export interface Stop {
  readonly page: 'home' | 'offline' | 'registration' | 'clinical'
  readonly state: string
  /** Behind the "#". Words in capitals, such as PATIENT, stand for records of the hospital. */
  readonly address: string
  readonly builds: readonly Build[]
  /** Tells several addresses of one state apart. */
  readonly variant?: string
  /** A tab behind the "+", which no address opens. */
  readonly tab?: string
  /** The answer of a state that needs what only the online client has. */
  readonly devicesSay?: string
  /** Where a state that only passes people on ends. */
  readonly leadsTo?: RegExp
}

const DEVICES = ['browser'] as const
const EVERYWHERE = [...DEVICES, 'web'] as const
const PATIENT = '/default/patient/PATIENT'
const LAUNCHER = /home\/index.html#\/dashboard/
const LAUNCHER_OR_LOGIN = /home\/index.html#\/(dashboard|login)/

const of =
  (page: Stop['page'], builds: Stop['builds']) =>
  (state: string, address: string, more?: Partial<Stop>): Stop => ({ page, builds, state, address, ...more })
const clinical = of('clinical', EVERYWHERE)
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
    devicesSay: 'not kept on this device',
  }),
  clinical('patient.dashboard.visit', `${PATIENT}/dashboard/visit/VISIT`),
  clinical('patient.dashboard.visitPrint', `${PATIENT}/dashboard/visit/VISIT/VISIT_TAB_GENERAL_KEY/print`),
  clinical('patient.visit.summaryprint', `${PATIENT}/latest-prescription-print`, {
    devicesSay: 'No Active visit found',
  }),
  clinical('patient.patientProgram.show', `${PATIENT}/consultationContext`),
  registration('search', '/search'),
  registration('patient.printSticker', '/patient/PATIENT/printSticker'),
  registration('patient.visit', '/patient/PATIENT/visit'),
  registration('patient.edit', '/patient/PATIENT'),
  registration('newpatient', '/patient/new'),
  home('dashboard', '/dashboard'),
  home('dashboard', '/dashboard', { builds: ['web'], leadsTo: /patient\/search/ }),
  home('errorLog', '/errorLog'),
  home('changePassword', '/changePassword', { builds: EVERYWHERE }),
  home('uninstalled', '/uninstalled', { leadsTo: LAUNCHER }),
  home('login', '/login', { builds: EVERYWHERE }),
  setUp('initSync', '/initSync', { leadsTo: LAUNCHER_OR_LOGIN }),
  setUp('scheduler', '/scheduler', { leadsTo: LAUNCHER_OR_LOGIN }),
  setUp('initScheduler', '/initScheduler', { leadsTo: LAUNCHER_OR_LOGIN }),
  setUp('device', '/device/chrome-app', { leadsTo: LAUNCHER_OR_LOGIN }),
  setUp('error', '/error'),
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
  tab('Prescription', 'TREATED'),
  clinical('patient.dashboard.show.treatment.page', '/default/patient/TREATED/dashboard/treatment', {
    variant: 'with drugs',
  }),
]

export const stopsOf = (build: Build) => stops.filter(({ builds }) => builds.includes(build))

/** The login and the set-up page end the session. */
export const endsSession = ({ page, state }: Stop) => page === 'offline' || state === 'login'
