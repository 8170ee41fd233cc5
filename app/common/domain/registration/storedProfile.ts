import type { PatientIdentifier, PatientProfile, PersonAddress, PersonName } from '../../records/patient'
import { DateUtil, type DateValue } from '../../util/dateUtil'
import type { PatientProfileRequest } from './createPatientRequestMapper'
import type { PatientForm } from './patient'

interface Origin {
  readonly now: Date
  readonly newUuid: () => string
  /** Who registers or edits. */
  readonly creator?: object | null
}

type NamedType = { readonly name?: string; readonly display?: string; readonly identifierSources?: readonly unknown[] }

const typeOf = ({ identifierType }: PatientIdentifier) => (identifierType ?? {}) as NamedType

/** The patient's numbers with what the search on the device finds them by. The server makes the numbers that are missing from their sources. */
export function storedIdentifiers({ extraIdentifiers, primaryIdentifier }: PatientForm): PatientIdentifier[] {
  const extra = extraIdentifiers.map(identifier => identifier.toRecord())
  const search = {
    primaryIdentifier: primaryIdentifier?.identifier,
    extraIdentifiers: Object.fromEntries(extra.map(each => [typeOf(each).name || typeOf(each).display, each.identifier])),
  }
  return [...extra, ...(primaryIdentifier ? [primaryIdentifier.toRecord()] : [])]
    .filter(identifier => typeOf(identifier).identifierSources?.length || identifier.identifier !== undefined)
    .map(identifier => ({ ...identifier, ...search }))
}

const withUuids = <T extends PersonName | PersonAddress>(records: readonly T[] | undefined, newUuid: () => string) =>
  records?.map(record => ({ ...record, uuid: newUuid() }))

/** Completes a patient for the store: identifiers, dates, and who recorded it when. */
export function completeProfile({ patient, ...request }: PatientProfileRequest, { now, newUuid, creator }: Origin): PatientProfile {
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
