// @vitest-environment node
import { expect, it } from 'vitest'
import { anAttribute, aPatient, attributeTypes } from '../../../records/testRecords'
import { memoryDatabases } from './memoryDatabases'
import { storeOperations } from './operations'
import { getParentAddressById } from './tables/offlineAddressHierarchyDbService'
import { getPatientIdentifiersByPatientUuid } from './tables/patientIdentifierDbService'

// Takes one patient through being stored, stored again with other data, and deleted, reading the
// tables with plain SQL after the changes.
it("keeps a patient's own tables in step with the record, which the search does not show as it reads a copy", async () => {
  const databases = await memoryDatabases()
  const store = storeOperations(databases, 'Zanvik')
  // Object.values drops the column names, so a row compares as a plain list in the order of the
  // SELECT.
  const values = (statement: string) => databases.named('Zanvik').rows(statement).map(Object.values)
  // A function, so that each expectation reads the tables afresh.
  const rows = () => [
    ...values(
      'SELECT attributeName, attributeValue FROM patient_attribute JOIN patient_attribute_type USING (attributeTypeId)',
    ),
    ...values('SELECT identifier FROM patient_identifier ORDER BY identifier'),
    ...values('SELECT cityVillage FROM patient_address'),
  ]
  const { phone, fatherName } = attributeTypes
  const { uuid } = aPatient()
  store.insertReferenceData('PersonAttributeType', { results: [phone, fatherName] }, null)
  store.createPatient({ patient: aPatient({ uuid, identifier: 'ZAN1', nationalId: '44-1', phone: '111' }) })
  // The same types come again in the other order. The phone number stored before must still join
  // to phoneNumber, and not to the type that now stands in its place.
  store.insertReferenceData('PersonAttributeType', { results: [fatherName, phone] }, null)
  // The identifiers are sorted as text, which puts 44-1 before ZAN1.
  expect(rows()).toEqual([['phoneNumber', '111'], ['44-1'], ['ZAN1'], ['Rampur']])

  // The same uuid with one identifier, another village and another attribute: the old phone
  // number, 44-1 and Rampur must be gone, not merged with the new values.
  store.createPatient({
    patient: aPatient({ uuid, identifier: 'ZAN2', village: 'Bara', attributes: [anAttribute('fatherName', 'Hari')] }),
  })
  expect(rows()).toEqual([['fatherName', 'Hari'], ['ZAN2'], ['Bara']])

  store.deletePatientData(uuid)
  expect(rows()).toEqual([])
})

it("gives a patient's identifiers as they were stored, and a place by its number", async () => {
  const databases = await memoryDatabases()
  const [store, sql] = [storeOperations(databases, 'Zanvik'), databases.named('Zanvik')]
  const patient = aPatient({ identifier: 'ZAN1', nationalId: '44-1' })
  store.createPatient({ patient })
  // A second patient, whose ZAN2 must not turn up among the first one's identifiers.
  store.createPatient({ patient: aPatient({ identifier: 'ZAN2' }) })
  const stored = getPatientIdentifiersByPatientUuid(sql, patient.uuid).map(({ identifierJson }) => identifierJson)
  expect(stored).toHaveLength(2)
  // The order of the rows is left open. Together with the length above, this still asks for
  // exactly the two identifiers.
  expect(stored).toEqual(expect.arrayContaining([...(patient.identifiers ?? [])]))
  expect(getPatientIdentifiersByPatientUuid(sql, 'nobody')).toEqual([])

  const places = [
    ['North', null],
    ['Rampur', 1],
  ] as const
  const addressHierarchyLevel = { levelId: 1, uuid: 'level', required: false }
  // Numbers count from 1, so North is 1 and Rampur is 2, with North as its parent.
  for (const [index, [name, parentId]] of places.entries())
    store.insertAddressHierarchy({
      addressHierarchyEntryId: index + 1,
      name,
      parentId,
      uuid: name,
      addressHierarchyLevel,
    })
  // The number is that of the place itself, which comes with its parent inside.
  expect(getParentAddressById(sql, 2)).toMatchObject({ name: 'Rampur', parent: { name: 'North' } })
  // No entry has the number 3.
  expect(getParentAddressById(sql, 3)).toBeUndefined()
})
