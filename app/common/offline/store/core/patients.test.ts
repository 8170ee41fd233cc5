// @vitest-environment node
import { expect, it } from 'vitest'
import { anAttribute, aPatient, attributeTypes } from '../../../records/testRecords'
import { memoryDatabases } from './memoryDatabases'
import { storeOperations } from './operations'

it("keeps a patient's own tables in step with the record, which the search does not show as it reads a copy", async () => {
  const databases = await memoryDatabases()
  const store = storeOperations(databases, 'Zanvik')
  const values = (statement: string) => databases.named('Zanvik').rows(statement).map(Object.values)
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
  store.insertReferenceData('PersonAttributeType', { results: [fatherName, phone] }, null)
  expect(rows()).toEqual([['phoneNumber', '111'], ['44-1'], ['ZAN1'], ['Rampur']])

  store.createPatient({
    patient: aPatient({ uuid, identifier: 'ZAN2', village: 'Bara', attributes: [anAttribute('fatherName', 'Hari')] }),
  })
  expect(rows()).toEqual([['fatherName', 'Hari'], ['ZAN2'], ['Bara']])

  store.deletePatientData(uuid)
  expect(rows()).toEqual([])
})
