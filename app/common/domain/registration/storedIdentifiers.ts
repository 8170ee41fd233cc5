/** A patient's numbers as the device keeps them, from the form's save until the server has answered for them. */
import type { PatientIdentifier } from '../../records/patient'
import { withSearchTexts } from '../patient/identifierText'
import { type Identifier, identifierOfType, typeUuid } from './identifier'
import type { PatientForm } from './patient'

/**
 * The server's record of a number may reach the device while a form without it is open. Saving that form must neither
 * ask for another number nor add a second one, and a number that it clears must be taken back. Where there is a source, a
 * number can be cleared only until the server has taken it, and then the server makes another.
 */
function recordOf(identifier: Identifier, stored: readonly PatientIdentifier[]): PatientIdentifier {
  const own = identifier.toRecord()
  const given = identifierOfType(stored, identifier.identifierType)
  if (own.uuid || !given?.identifier || (identifier.hasIdentifierSources() && !given.uuid)) return own
  if (identifier.text) return { ...own, uuid: given.uuid }
  const isCleared = own.identifier === null && !identifier.hasIdentifierSources()
  return { ...own, uuid: given.uuid, identifier: given.identifier, voided: isCleared || Boolean(given.voided) }
}

/**
 * The form's numbers, and those of kinds that the hospital no longer asks for: people still come with such cards. The
 * server makes those that are missing from their sources.
 * `stored` are the numbers that the device has of this patient now.
 */
export function storedIdentifiers(
  { extraIdentifiers, primaryIdentifier }: PatientForm,
  stored: readonly PatientIdentifier[] = [],
): PatientIdentifier[] {
  const asked = [...extraIdentifiers, ...(primaryIdentifier ? [primaryIdentifier] : [])]
  const records = asked.flatMap(identifier => {
    const record = recordOf(identifier, stored)
    return identifier.hasIdentifierSources() || record.identifier ? [record] : []
  })
  const isAsked = (own: PatientIdentifier) =>
    asked.some(({ identifierType }) => identifierType.uuid === typeUuid(own.identifierType))
  return withSearchTexts([...records, ...stored.filter(own => own.uuid && !isAsked(own))])
}

/** Nothing for a cleared number that the server has never had. */
function named(own: PatientIdentifier, atServer: readonly PatientIdentifier[]): PatientIdentifier | undefined {
  if (own.uuid) return own
  const live = atServer.filter(({ voided }) => !voided)
  const same = identifierOfType(
    live.filter(({ identifier }) => identifier === own.identifier),
    own.identifierType,
  )
  if (own.voided) return same && { ...own, uuid: same.uuid }
  const given = same ?? identifierOfType(live, own.identifierType)
  return given ? { ...own, uuid: given.uuid, identifier: own.identifier || given.identifier } : own
}

/**
 * The stored numbers with the uuids that the server has given them, and the texts that it has made. What was typed or
 * cleared since the post stays as it is.
 */
export const withServerNumbers = (stored: readonly PatientIdentifier[], atServer: readonly PatientIdentifier[]) =>
  withSearchTexts(stored.map(own => named(own, atServer)).filter(each => each !== undefined))
