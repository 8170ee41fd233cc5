/*
 * Turns the request built from a registration form into the profile that is stored, with dates as
 * formatted text and the creator in the audit data where one is given. The clock and the uuid
 * source come in through the last parameter, so the result depends on the arguments alone.
 */
import type { PatientProfile, PersonAddress, PersonName } from '../../records/patient'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { PatientProfileRequest } from './createPatientRequestMapper'

interface Origin {
  readonly now: Date
  readonly newUuid: () => string
  /** Who registers or edits. */
  readonly creator?: object | null
}

/**
 * The new uuid is written after the spread, so it replaces one that the record already has.
 */
const withUuids = <T extends PersonName | PersonAddress>(records: readonly T[] | undefined, newUuid: () => string) =>
  records?.map(record => ({ ...record, uuid: newUuid() }))

/** Completes a patient for the store: identifiers, dates, and who recorded it when. */
export function completeProfile(
  { patient, ...request }: PatientProfileRequest,
  { now, newUuid, creator }: Origin,
): PatientProfile {
  const { personDateCreated, ...person } = patient.person
  // Patient and person share this one uuid. Names get new uuids only when the patient came without
  // one.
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
