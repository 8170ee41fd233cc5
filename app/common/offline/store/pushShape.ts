import type { PatientIdentifier, PatientProfile } from '../../records/patient'

/** Cleared before the device knew the server's uuid for it. Whether the server has it, only its next answer tells. */
export const isClearedUnnamed = ({ voided, uuid }: PatientIdentifier): boolean => Boolean(voided) && !uuid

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
