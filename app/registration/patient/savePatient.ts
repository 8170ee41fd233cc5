import { snapshotOf } from '../../common/domain/registration/snapshot'
import { IDENTIFIER_TAKEN } from '../../common/offline/store/core/storeFailure'
import { stayUntilSaved } from '../../common/page/routing/stayUntilSaved'
import type { Envelope } from '../../common/records/common'
import type { PatientProfile } from '../../common/records/patient'
import type { PatientCommonController } from '../form/patientCommonController'
import type { RegistrationServices } from '../registrationServices'
import { ValidationUtil } from './validationUtil'

/** What the implementation's validators have against the form. One that fails is no reason to let it pass. */
function objections(
  { dynamicResourceLoader, patientConfiguration }: RegistrationServices,
  form: PatientCommonController,
): string[] {
  const shown = Object.entries(snapshotOf(form.patient)).filter(([field]) => !form.hiddenFields.includes(field))
  try {
    return ValidationUtil.validate(
      Object.fromEntries(shown),
      patientConfiguration.attributeTypes,
      dynamicResourceLoader.customValidator,
    )
  } catch (failure) {
    return ['REGISTRATION_VALIDATOR_FAILED_KEY', (failure as Error).message]
  }
}

const isTakenIdentifier = (failure: unknown) =>
  failure instanceof Error && 'code' in failure && failure.code === IDENTIFIER_TAKEN
const TAKEN = 'Patient failed to validate with reason: Identifier {{identifier}} is already in use by another patient'

/** Checks and saves the form. Answers the stored patient, or nothing once the clerk has been told why not. */
export async function savePatient(
  services: RegistrationServices,
  form: PatientCommonController,
  store: () => Promise<Envelope<PatientProfile | undefined>>,
): Promise<PatientProfile | undefined> {
  const { $zanvikTranslate, messagingService, router, spinner } = services
  const refuse = (...texts: readonly string[]) => {
    for (const text of texts) messagingService.refuse(text)
    return undefined
  }
  messagingService.hideMessages('error')
  const messages = objections(services, form)
  if (messages.length > 0) return refuse(...messages)
  try {
    return await stayUntilSaved(router, async () => {
      const missing = await spinner.forAjaxPromise(form.relationships.objection())
      if (missing) return refuse(missing)
      const { data } = await spinner.forAjaxPromise(store())
      if (!data?.patient?.uuid || data.error)
        throw new Error(`The store did not take the patient: ${JSON.stringify(data?.error)}`)
      return data
    })
  } catch (failure) {
    const identifier = form.patient.primaryIdentifier?.text
    if (isTakenIdentifier(failure)) return refuse($zanvikTranslate.translate(TAKEN, { identifier }))
    refuse('REGISTRATION_NOT_SAVED_KEY')
    reportError(failure)
    return undefined
  }
}
