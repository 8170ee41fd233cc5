import { type Identifier, identifierOfType } from '../../common/domain/registration/identifier'
import type { PatientForm } from '../../common/domain/registration/patient'
import type { PatientIdentifier } from '../../common/records/patient'
import type { RegistrationServices } from '../registrationServices'

/** Where there is a source, an empty field takes nothing back that the server knows. Another number still may. */
function isSettled(identifier: Identifier, stored: readonly PatientIdentifier[]): boolean {
  if (identifier.isAwaited) return true
  const given = identifierOfType(stored, identifier.identifierType)
  const isKept = !identifier.text || identifier.text === given?.identifier
  return identifier.isUnconfirmed && identifier.hasIdentifierSources() && Boolean(given?.uuid) && isKept
}

/**
 * The server numbers a new patient at a synchronisation, or takes the number that was typed. The open screen, and the card
 * printed from it, then know.
 */
export function followGivenNumbers(
  { pageEvents, patientService }: RegistrationServices,
  shown: () => PatientForm | undefined,
  follow = (change: () => void) => change(),
): () => void {
  const takeOver = async ({ uuid, primaryIdentifier, extraIdentifiers }: PatientForm) => {
    const waiting = [primaryIdentifier, ...extraIdentifiers].filter(each => each?.isAwaited || each?.isUnconfirmed)
    if (!uuid || waiting.length === 0) return
    const { identifiers = [] } = (await patientService.get(uuid)).patient
    follow(() => {
      for (const identifier of waiting)
        if (identifier && isSettled(identifier, identifiers)) identifier.map(identifiers)
    })
  }
  return pageEvents.on('syncEnded', () => {
    const patient = shown()
    if (patient) void takeOver(patient)
  })
}
