import type { PatientIdentifier, PatientProfile, PersonAddress, PersonName } from '../../records/patient'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { PatientProfileRequest } from './createPatientRequestMapper'
import { type Identifier, identifierOfType } from './identifier'
import type { PatientForm } from './patient'

interface Origin {
  readonly now: Date
  readonly newUuid: () => string
  /** Who registers or edits. */
  readonly creator?: object | null
}

/**
 * The server's record of a number may reach the device while a form without it is open. Saving that form must neither
 * ask for another number nor add a second one, and a number that it clears must be taken back.
 */
function recordOf(identifier: Identifier, stored: readonly PatientIdentifier[]): PatientIdentifier {
  const own = identifier.toRecord()
  const given = identifierOfType(stored, identifier.identifierType)
  if (own.uuid || !given?.identifier || given.voided) return own
  if (own.identifier === undefined) return { ...own, uuid: given.uuid, identifier: given.identifier }
  if (!given.uuid) return own
  return { ...own, uuid: given.uuid, ...(!own.identifier && { identifier: given.identifier, voided: true }) }
}

/**
 * The form's numbers with what the search on the device finds them by. The server makes the numbers that are missing
 * from their sources.
 * `stored` are the numbers that the device has of this patient now.
 */
export function storedIdentifiers(
  { extraIdentifiers, primaryIdentifier }: PatientForm,
  stored: readonly PatientIdentifier[] = [],
): PatientIdentifier[] {
  const numberOf = (identifier: Identifier) => {
    const { identifier: text, voided } = recordOf(identifier, stored)
    return (!voided && text) || undefined
  }
  const search = {
    primaryIdentifier: primaryIdentifier && numberOf(primaryIdentifier),
    extraIdentifiers: Object.fromEntries(
      extraIdentifiers.map(each => [each.identifierType.name || each.identifierType.display, numberOf(each)]),
    ),
  }
  return [...extraIdentifiers, ...(primaryIdentifier ? [primaryIdentifier] : [])]
    .filter(identifier => identifier.hasIdentifierSources() || recordOf(identifier, stored).identifier)
    .map(identifier => ({ ...recordOf(identifier, stored), ...search }))
}

const withUuids = <T extends PersonName | PersonAddress>(records: readonly T[] | undefined, newUuid: () => string) =>
  records?.map(record => ({ ...record, uuid: newUuid() }))

/** Completes a patient for the store: identifiers, dates, and who recorded it when. */
export function completeProfile(
  { patient, ...request }: PatientProfileRequest,
  { now, newUuid, creator }: Origin,
): PatientProfile {
  const { personDateCreated, ...person } = patient.person
  const uuid = patient.uuid || newUuid()
  const created = DateUtil.getDateTimeInSpecifiedFormat((personDateCreated as DateValue) || now, 'YYYY-MM-DDTHH:mm:ssZ')
  return {
    ...request,
    patient: {
      ...patient,
      uuid,
      ...(creator && { auditInfo: { creator } }),
      person: {
        ...person,
        uuid,
        birthtime: DateUtil.getDateTimeInSpecifiedFormat(person.birthtime as DateValue, 'YYYY-MM-DDTHH:mm:ss.SSSZZ'),
        auditInfo: { dateCreated: created, ...(creator && { creator }) },
        names: patient.uuid ? person.names : withUuids(person.names, newUuid),
        addresses: person.addresses?.[0]?.uuid ? person.addresses : withUuids(person.addresses, newUuid),
      },
    },
  }
}
