import type { IdentifierType } from '../../domain/registration/identifier'
import type { PatientIdentifier, PatientProfile } from '../../records/patient'

/** Cleared before the device knew the server's uuid for it. Whether the server has it, only its next answer tells. */
export const isClearedUnnamed = ({ voided, uuid }: PatientIdentifier): boolean => Boolean(voided) && !uuid

const typeOf = ({ identifierType }: PatientIdentifier) =>
  typeof identifierType === 'object' ? identifierType.uuid : identifierType

/**
 * What is to make the number. A hospital may have replaced that since, as where each year has a series of its own. The
 * server would refuse the patient for ever, and all that is recorded about her would wait.
 */
function sourceOf(identifier: PatientIdentifier, types: readonly IdentifierType[]) {
  const { identifierPrefix, identifierSourceUuid, selectedIdentifierSource } = identifier
  const uuid = identifierSourceUuid ?? selectedIdentifierSource?.uuid
  const prefix = identifierPrefix ?? selectedIdentifierSource?.prefix
  const sources = types.find(type => type.uuid === typeOf(identifier))?.identifierSources ?? []
  if (!uuid || sources.some(source => source.uuid === uuid)) return { uuid, prefix }
  return sources.find(source => source.prefix === prefix) ?? sources[0] ?? { uuid, prefix }
}

function forServer(own: PatientIdentifier, types: readonly IdentifierType[]) {
  const { identifier, preferred, uuid, voided } = own
  const source = sourceOf(own, types)
  return {
    identifier,
    identifierPrefix: source.prefix,
    identifierSourceUuid: source.uuid,
    identifierType: typeOf(own),
    uuid,
    preferred,
    voided,
  }
}

/** The server has it, and might refuse the kind, which the hospital has given up. */
const isGivenUp = (own: PatientIdentifier, types: readonly IdentifierType[]) =>
  Boolean(own.uuid) && types.length > 0 && !types.some(({ uuid }) => uuid === typeOf(own))

/** The profile with its identifiers as the server takes them. `types` are those that the hospital has now. */
export function forPost(
  profile: PatientProfile | undefined,
  types: readonly IdentifierType[] = [],
): PatientProfile | undefined {
  if (!profile) return undefined
  const identifiers = profile.patient.identifiers
    ?.filter(each => !isClearedUnnamed(each) && !isGivenUp(each, types))
    .map(each => forServer(each, types))
  return { ...profile, patient: { ...profile.patient, identifiers } }
}
