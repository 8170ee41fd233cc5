import type { PatientForm } from '../../common/domain/registration/patient'
import type { RegistrationServices } from '../registrationServices'

/** The server numbers a new patient at a synchronisation. The open screen, and the card printed from it, then know. */
export function followGivenNumbers(
  { pageEvents, patientService }: RegistrationServices,
  shown: () => PatientForm | undefined,
): () => void {
  const takeOver = async ({ uuid, primaryIdentifier, extraIdentifiers }: PatientForm) => {
    const waiting = [primaryIdentifier, ...extraIdentifiers].filter(each => each?.isAwaited)
    if (!uuid || waiting.length === 0) return
    const { identifiers = [] } = (await patientService.get(uuid)).patient
    for (const identifier of waiting) identifier?.map(identifiers)
  }
  return pageEvents.on('syncEnded', () => {
    const patient = shown()
    if (patient) void takeOver(patient)
  })
}
