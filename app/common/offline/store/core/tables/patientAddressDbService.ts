import type { PersonAddress } from '../../../../records/patient'
import { addressColumns } from '../schema/definitions'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export type AddressColumn = (typeof addressColumns)[number]

/** The column that is meant, whichever way its name is written. Anything else names none, and never reaches a statement. */
export function addressColumn(name: string | undefined): AddressColumn | undefined {
  const camelCase = name?.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
  return addressColumns.find(column => column === camelCase)
}

/** Answers the values that were stored. */
export function insertAddress(sql: Sql, patientUuid: string, address: PersonAddress): unknown[] {
  upsert(sql, tables.PatientAddress, { ...address, patientUuid })
  return addressColumns.map(column => address[column])
}

export const getAddressValue = (sql: Sql, patientUuid: string, column: AddressColumn): string | null =>
  select<Record<AddressColumn, string | null>>(sql, tables.PatientAddress, [column], 'WHERE patientUuid = ?', [patientUuid])[0]?.[column] ?? null

export const deleteAddress = (sql: Sql, patientUuid: string): void => sql.run('DELETE FROM patient_address WHERE patientUuid = ?', [patientUuid])
