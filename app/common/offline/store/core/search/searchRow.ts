import type { AttributeTypeRow } from '../../../../records/metadata'
import type { PatientSearchRow } from '../../../../records/patientSearch'
import { DateUtil } from '../../../../util/dates/dateUtil'
import type { AddressColumn } from '../tables/patientAddressDbService'
import type { ListedPatient } from './patientIndex'

/** What a list shows of a patient. */
export function searchRow(
  patient: ListedPatient,
  types: readonly AttributeTypeRow[],
  columns: readonly AddressColumn[],
  now: Date,
): PatientSearchRow {
  const { uuid, givenName = null, middleName = null, familyName = null, gender = null } = patient
  const birthdate = patient.birthdate === null ? null : new Date(patient.birthdate)
  return {
    uuid,
    givenName,
    middleName,
    familyName,
    gender,
    birthdate: birthdate?.toISOString() ?? null,
    age: birthdate && DateUtil.diffInYearsMonthsDays(birthdate, now).years,
    dateCreated: new Date(patient.dateCreated).toISOString(),
    image: '../images/blank-user.png',
    identifier: patient.primaryIdentifier ?? null,
    extraIdentifiers: JSON.stringify(patient.extraIdentifiers ?? {}),
    addressFieldValue: Object.fromEntries(
      columns.flatMap(column => inBothSpellings(column, patient.address[column] ?? null)),
    ),
    ...attributesOf(patient, types),
  }
}

/** Attributes of a type that has left the list are not shown. */
function attributesOf({ attributes }: ListedPatient, types: readonly AttributeTypeRow[]): PatientSearchRow {
  const named = attributes.flatMap(({ typeUuid, value }) =>
    types.filter(({ uuid }) => uuid === typeUuid).map(type => ({ type, value })),
  )
  const [first] = named
  return {
    customAttribute: JSON.stringify(Object.fromEntries(named.map(({ type, value }) => [type.attributeName, value]))),
    attributeName: first?.type.attributeName ?? null,
    attributeValue: first?.value ?? null,
    attributeFormat: first?.type.format ?? null,
  }
}

function inBothSpellings(column: AddressColumn, value: string | null) {
  const snakeCase = column.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)
  return [column, snakeCase].map(name => [name, value] as const)
}
