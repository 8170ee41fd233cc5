/*
 * Turns a patient form, observation values and the page's settings into the data of a layout, and
 * hands them with the template's address to the printer. The printer is loaded first, under the
 * spinner, and a missing template prints a heading instead. The patient is reshaped on the way, so
 * that layouts find the same fields whichever screen asked.
 */
import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import type { PatientForm, TypedAge } from '../../common/domain/registration/patient'
import { snapshotOf } from '../../common/domain/registration/snapshot'
import type { PageServices } from '../../common/page/services'
import type { Printer } from '../../common/uiHelper/print/printer'
import type { UiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { DateValue } from '../../common/util/dates/dateUtil'
import type { Settings } from '../start/settings'

export type ObservationValues = Readonly<Record<string, readonly unknown[]>>

/** Compares as its years, as the age does in a custom section: a card must not take a child for an adult. */
const asNumber = (age: TypedAge) =>
  Object.defineProperty({ ...age }, 'valueOf', { value: () => Number(age.years ?? 0) })

/** The same from every screen. A layout prints no number that was taken back. */
function forLayout(patient: PatientForm) {
  // The primary identifier goes through the same mapping as the others and is taken off the front
  // again; when absent it stays undefined, so no extra one moves into its place. In the result,
  // the fields after the snapshot replace its own of the same name. An age of 7 years compares as
  // 7, so "age >= 15" is false, and one without years counts as 0.
  const { primaryIdentifier, extraIdentifiers, givenName, middleName, familyName } = patient
  const [primary, ...extra] = [primaryIdentifier, ...extraIdentifiers].map(
    each => each && { ...each.toRecord(), identifier: each.text },
  )
  return {
    ...snapshotOf(patient),
    age: patient.age && asNumber(patient.age),
    name: [givenName, middleName, familyName].filter(Boolean).join(' '),
    primaryIdentifier: primary,
    extraIdentifiers: extra,
    fullNameLocal: patient.fullNameLocal(),
  }
}

interface Services
  extends Pick<PageServices, 'clock'>,
    Pick<UiHelperServices, 'spinner'>,
    Pick<RuntimeServices, '$zanvikTranslate' | 'session'> {
  /**
   * A function, so that the printing code is fetched at a print and not at the start of the page.
   */
  readonly loadPrinter: () => Promise<Printer>
  readonly settings: Settings
}

/** Prints a patient's card or paper in a layout of the implementation. */
export class RegistrationCardPrinter {
  constructor(private readonly services: Services) {}

  async print(
    templateUrl: string | undefined,
    patient: PatientForm,
    obs: ObservationValues = {},
    encounterDateTime?: DateValue,
  ): Promise<void> {
    // Read at every print and not kept from the constructor, because a new start-up replaces the
    // settings.
    const { $zanvikTranslate, clock, loadPrinter, session, settings, spinner } = this.services
    const printer = await spinner.forAjaxPromise(loadPrinter())
    // Stands after the loading, as this notice needs the printer too.
    if (!templateUrl)
      return printer.printFromScope(<h1>{$zanvikTranslate.translate('REGISTRATION_LABEL_NO_PRINT_LAYOUT')}</h1>)
    const { currentUser, currentProvider } = session
    const { loggedInLocation, genderMap, addressLevels } = settings
    const ofPage = { currentUser, currentProvider, loggedInLocation, genderMap, addressLevels }
    const ofPatient = { patient: forLayout(patient), obs, encounterDateTime }
    return printer.print(templateUrl, { ...ofPage, ...ofPatient, today: clock.now() })
  }
}
