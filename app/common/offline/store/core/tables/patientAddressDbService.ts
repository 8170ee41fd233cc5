import type { PersonAddress } from '../../../../records/patient'
import { addressColumns } from '../schema/definitions'
import { tables } from '../schema/tables'
import { upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export type AddressColumn = (typeof addressColumns)[number]

/** The column that is meant, whichever way its name is written. Anything else names none. */
export function addressColumn(name: string | undefined): AddressColumn | undefined {
  const camelCase = name?.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
  return addressColumns.find(column => column === camelCase)
}

/** Answers the values that were stored. */
export function insertAddress(
  sql: Sql,
  patientUuid: string,
  address: PersonAddress,
): Partial<Record<AddressColumn, string>> {
  upsert(sql, tables.PatientAddress, { ...address, patientUuid })
  const filled = addressColumns.filter(column => address[column] !== null && address[column] !== undefined)
  return Object.fromEntries(filled.map(column => [column, String(address[column])]))
}

export const deleteAddress = (sql: Sql, patientUuid: string): void =>
  sql.run('DELETE FROM patient_address WHERE patientUuid = ?', [patientUuid])
