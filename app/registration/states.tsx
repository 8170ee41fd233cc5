import type { ComponentType } from 'react'
import { state } from '../common/page/screen'
import { Constants } from './constants'
import { NotImplemented } from './header/Layout'
import { EditPatient, NewPatient } from './patient/PatientScreens'
import type { RegistrationServices } from './registrationServices'
import { SearchPatient } from './search/SearchPatient'
import { QUERY_KEYS } from './search/searchQuery'

/** Something that a state waits for under the veil. It begins when the steps named in `after` are over. */
const step = (token: string, after: readonly string[], run: (services: RegistrationServices) => Promise<unknown>) => ({
  token,
  deps: ['services', ...after],
  resolveFn: (services: RegistrationServices) => services.spinner.forAjaxPromise(run(services)),
})

const startUp = step('initialize', [], ({ initialization }) => initialization.run('patients'))
const validators = step('validators', ['initialize'], ({ initialization }) => initialization.loadFieldValidation())

/** What a failed start-up lacks comes with a synchronisation, which the launcher offers. */
const data = { retryAt: Constants.launcher }

/** Drawn at once in place of the screen before. In a view of `patient` the page would first be empty, and lose keys. */
const PAGE = '$default@'

export const states = [
  state({
    name: 'search',
    url: `/search?${QUERY_KEYS.join('&')}`,
    dynamic: true,
    component: SearchPatient,
    data,
    resolve: [step('initialize', [], ({ initialization }) => initialization.openSearch())],
  }),
  state({
    name: 'newpatient',
    url: '/patient/new',
    component: NewPatient,
    data,
    resolve: [startUp, validators],
  }),
  state({
    name: 'patient',
    url: '/patient/:patientUuid',
    abstract: true,
    data,
    resolve: [startUp],
  }),
  state({
    name: 'patient.edit',
    url: '',
    views: { [PAGE]: { component: EditPatient } },
    params: { isJustRegistered: { value: false, inherit: false } },
    resolve: [validators],
  }),
  state({
    name: 'patient.visit',
    url: '/visit',
    views: { [PAGE]: { component: ({ Screen }: { Screen: ComponentType }) => <Screen /> } },
    resolve: [
      // The forms weigh as much as the rest of the page, so their code runs only once it is needed.
      step('Screen', [], async () => (await import('./visit/Visit')).Visit),
      step('scripts', [], ({ scripts }) => scripts.ready()),
    ],
  }),
  state({ name: 'patient.printSticker', url: '/printSticker', views: { [PAGE]: { component: NotImplemented } } }),
]
