/** A patient lies in several tables, which are only ever changed together. */
import type { PatientProfile } from '../../../records/patient'
import { indexPatient, removeFromIndex } from './search/patientIndex'
import type { Sql } from './sql/sql'
import { StoreFailure } from './storeFailure'
import { deleteAddress, insertAddress } from './tables/patientAddressDbService'
import { deleteAttributes, insertAttributes } from './tables/patientAttributeDbService'
import { deletePatient, insertPatientData, markVoided } from './tables/patientDbService'
import {
  deleteIdentifiers,
  insertPatientIdentifiers,
  mayShareNumber,
  refuseTakenIdentifier,
} from './tables/patientIdentifierDbService'

/**
 * Stores a patient with everything that it is found by, in place of what was stored. A voided one is marked and no
 * longer found.
 */
export function createPatient(sql: Sql, profile: PatientProfile): void {
  const { uuid, voided, identifiers } = profile.patient
  sql.transaction(() => {
    // Comes first, so a voided record needs neither a free identifier nor a person.
    if (voided) return voidPatient(sql, uuid)
    // Stands before the write and inside the transaction, so a refusal leaves the stored patient
    // as it was.
    if (!mayShareNumber(sql, uuid, identifiers ?? [])) refuseTakenIdentifier(sql, uuid, identifiers ?? [])
    writePatient(sql, profile)
  })
}

/**
 * Attributes and address are not touched here; the identifiers and the search entry go.
 */
function voidPatient(sql: Sql, uuid: string): void {
  markVoided(sql, uuid)
  deleteIdentifiers(sql, uuid)
  removeFromIndex(sql, uuid)
}

/**
 * Opens no transaction and does not look for taken identifiers. Callers bring the transaction, as
 * createPatient and the migration do.
 */
export function writePatient(sql: Sql, profile: PatientProfile): void {
  const { uuid, person, identifiers } = profile.patient
  // Checked before the first write of this function.
  if (!person) throw new StoreFailure('refused', `The patient ${uuid} comes without a person`)
  const own = insertPatientData(sql, profile)
  const identifierRows = insertPatientIdentifiers(sql, uuid, identifiers ?? [])
  // The attributes and the address are written while this argument is built, so their rows are
  // stored before the patient is indexed. The address is the first in the list, else the preferred
  // one, else an empty one.
  indexPatient(sql, {
    ...own,
    identifiers: identifierRows.map(({ identifier }) => identifier),
    primaryIdentifier: identifierRows[0]?.primaryIdentifier,
    extraIdentifiers: identifierRows[0]?.extraIdentifiers,
    attributes: insertAttributes(sql, uuid, person.attributes ?? []),
    address: insertAddress(sql, uuid, person.addresses?.[0] ?? person.preferredAddress ?? {}),
  })
}

export function deletePatientData(sql: Sql, uuid: string): void {
  sql.transaction(() => {
    // Unlike voiding, this also removes the patient's row, attributes and address.
    for (const remove of [deleteAttributes, deleteAddress, deleteIdentifiers, deletePatient, removeFromIndex])
      remove(sql, uuid)
  })
}
