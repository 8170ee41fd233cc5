/** For tests: the registration page of a device that is set up, with its real states and without its views. */

import { onTestFinished, vi } from 'vitest'
import { createServer } from '../../sandbox/server'
import { aDevice, type DevicePage, type TestPlatform } from '../../tests/device/testDevice'
import { MergeService } from '../common/appFramework/mergeService'
import type { PatientForm } from '../common/domain/registration/patient'
import type { AndroidOfflineService } from '../common/offline/store/tablet/nativeObjects'
import type { Registrations } from '../common/page/createPage'
import { RouterNavigation } from '../common/page/routing/navigation'
import { registerStates } from '../common/page/routing/startPage'
import { begin, type Controller } from '../common/page/screen'
import { pause } from '../common/util/calls/pause'
import { Constants } from './constants'
import { CreatePatientController } from './patient/createPatientController'
import { EditPatientController } from './patient/editPatientController'
import { type RegistrationServices, registrationServices } from './registrationServices'
import { states } from './states'

interface DeskOptions {
  readonly platform?: TestPlatform
  readonly patients?: number
  /** The login location. */
  readonly place?: string
  /** Of the server, in place of the sample's. */
  readonly properties?: Readonly<Record<string, string>>
  /** Laid over the sample's settings and extensions; null takes one away. */
  readonly config?: object
  readonly extensions?: object
  /** In place of the sample's validators and section rules. */
  readonly script?: string
  readonly services?: Registrations
}

async function configuredDevice(options: DeskOptions) {
  const { platform, patients = 3, place, properties, config, extensions, script } = options
  const server = createServer({ patients })
  Object.assign(server.hospital.properties, properties)
  const device = await (await aDevice({ platform, server, hasTimers: true })).setUp('nurse', place)
  const changes = {
    'app.json': { config: config ?? {} },
    'extension.json': extensions ?? {},
    ...(script && { 'fieldValidation.js': script }),
  }
  const stored = await device.store.getConfig('registration')
  await device.store.insertConfig('registration', new MergeService().merge(stored?.value, changes), null)
  return device
}

/** The router hears of a change of the address a moment later, and would take it for a newer move than the next. */
const addressSettled = () => pause()

export async function aDesk(options: DeskOptions = {}) {
  const device = await configuredDevice(options)
  const own = { ...registrationServices, navigation: RouterNavigation, ...options.services }
  const page = device.openPage(own) as unknown as RegistrationServices &
    Pick<DevicePage, 'eventQueue' | 'offlinePush' | 'schedulerService' | 'storeWorker'> & {
      AndroidOfflineService: AndroidOfflineService
    }
  // A form asks the server for more than a test waits for.
  const requests = vi.spyOn(page.http, 'get')
  let endScreen: (() => void) | undefined
  window.history.replaceState(null, '', '#')
  await addressSettled()
  registerStates(page, { states, otherwise: Constants.patientSearchURL })
  page.router.stateService.defaultErrorHandler(() => undefined)
  page.router.urlService.listen()
  onTestFinished(async () => {
    endScreen?.()
    page.schedulerService.stopSync()
    page.router.dispose()
    await Promise.allSettled(requests.mock.results.map(({ value }) => value))
    await addressSettled()
  })

  /** Goes to a state and starts its controller, as its screen would. */
  async function open<C extends Controller>(
    Class: new (services: RegistrationServices) => C,
    state: string,
    parameters = {},
  ) {
    endScreen?.()
    await addressSettled()
    await page.navigation.go(state, parameters)
    await addressSettled()
    const controller = new Class(page)
    endScreen = begin(controller, page)
    return controller
  }

  /** With all that the sample hospital asks for. */
  async function newPatient(entries: Partial<PatientForm> = {}) {
    const screen = await open(CreatePatientController, 'newpatient')
    screen.form.setAge({ years: 30 })
    Object.assign(
      screen.form.patient,
      { givenName: 'Tara', familyName: 'Negi', gender: 'F', fatherName: 'Mohan' },
      entries,
    )
    screen.form.patient.address.cityVillage = 'Banjkot'
    return screen
  }

  async function edit(patientUuid: unknown) {
    const screen = await open(EditPatientController, 'patient.edit', { patientUuid })
    return { screen, form: await vi.waitUntil(() => screen.form) }
  }

  const errors = () => page.messagingService.messages.error.map(({ value }) => value)
  return { device, page, server: device.server, open, newPatient, edit, errors }
}

export type Desk = Awaited<ReturnType<typeof aDesk>>
