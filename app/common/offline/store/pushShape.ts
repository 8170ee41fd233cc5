import { isClearedUnnamed } from '../../domain/registration/storedIdentifiers'
import type { PatientIdentifier, PatientProfile } from '../../records/patient'

const forServer = ({
  identifier,
  identifierPrefix,
  identifierSourceUuid,
  selectedIdentifierSource,
  identifierType,
  uuid,
  preferred,
  voided,
}: PatientIdentifier) => ({
  identifier,
  identifierPrefix: identifierPrefix ?? selectedIdentifierSource?.prefix,
  identifierSourceUuid: identifierSourceUuid ?? selectedIdentifierSource?.uuid,
  identifierType: typeof identifierType === 'object' ? identifierType.uuid : identifierType,
  uuid,
  preferred,
  voided,
})

/** The profile with its identifiers as the server takes them. */
export function forPost(profile: PatientProfile | undefined): PatientProfile | undefined {
  if (!profile) return undefined
  const identifiers = profile.patient.identifiers?.filter(each => !isClearedUnnamed(each)).map(forServer)
  return { ...profile, patient: { ...profile.patient, identifiers } }
}
