import { describe, expect, it, vi } from 'vitest'
import { platforms } from '../../../tests/device/testDevice'
import type { RelationshipRow } from '../../common/domain/registration/relationships'
import { people } from '../../common/records/testRecords'
import { aDesk } from '../testDesk'
import type { PatientRelationshipController as Editor } from './patientRelationshipController'

function aRow(editor: Editor, type: string): RelationshipRow {
  const row = editor.patient.newlyAddedRelationships.at(-1)
  if (!row) throw new Error('There is no empty row')
  editor.clearRelationshipRow(row, editor.relationshipTypes.find(({ aIsToB }) => aIsToB === type)?.uuid ?? null)
  return row
}

function lookUp(editor: Editor, row: RelationshipRow, identifier: string) {
  editor.typeIdentifier(row, identifier)
  return editor.searchByPatientIdentifier(row)
}

const listed = (editor?: Editor) =>
  editor?.saved.map(each => `${editor.getRelationshipTypeForDisplay(each)}: ${editor.relatedPerson(each)?.display}`)

describe.each(platforms)('relationships on %s', platform => {
  it('stay through a refused save, further edits and a download, until they are removed', async () => {
    const { edit, device, server } = await aDesk({ platform })
    const { screen, form } = await edit(people.meera.uuid)
    const editor = form.relationships
    await lookUp(editor, aRow(editor, 'Parent'), 'ZAN200900')
    const doctor = aRow(editor, 'Doctor')
    for (const provider of editor.getProviderDataResults(await editor.getProviderList('Prakash')))
      editor.providerSelected(doctor, provider)
    form.patient.phoneNumber = '123'
    await screen.update()
    expect([listed(editor), form.patient.newlyAddedRelationships[0]?.content]).toEqual([
      [],
      expect.stringMatching(/^Meena, \d+, Female$/),
    ])
    form.patient.phoneNumber = ''
    await screen.update()
    await screen.update()
    await device.synchronise()
    expect(server.journal.sentTo('patientprofile')).toMatchObject([{ body: { relationships: [] } }])

    const later = await edit(people.meera.uuid)
    expect([listed(later.form.relationships), later.form.patient.hasRelationships]).toEqual([
      ['Parent: Meena Kumari', 'Doctor: doctor'],
      true,
    ])
    for (const parent of later.form.relationships.saved.slice(0, 1)) later.form.relationships.removeRelationship(parent)
    await later.screen.update()
    expect(listed(later.screen.form?.relationships)).toEqual(['Doctor: doctor'])
  })

  it('tie a newborn to the mother who was registered here a moment ago, without the server', async () => {
    const { newPatient, device, edit } = await aDesk({ platform })
    const findServer = device.loseServer()
    const mother = await newPatient({ givenName: 'Sarita', familyName: 'Bhat' })
    await mother.create()
    const child = await newPatient({ givenName: 'Baby of Sarita', familyName: 'Bhat' })
    await child.create()
    const { screen, form } = await edit(child.form.patient.uuid)
    const row = aRow(form.relationships, 'Parent')
    await lookUp(form.relationships, row, 'baby')
    expect(row.lookup).toBe('needsServer')
    await lookUp(form.relationships, row, 'sarita b')
    expect(row.candidates).toMatchObject([{ person: { uuid: mother.form.patient.uuid } }])
    for (const candidate of row.candidates) row.choose(candidate)
    await screen.update()

    const { screen: opened, form: misspelt } = await edit(mother.form.patient.uuid)
    Object.assign(misspelt.patient, { givenName: 'Sharita', middleName: 'Devi' })
    await opened.update()
    const namesShown = async () => {
      const later = await edit(child.form.patient.uuid)
      await later.screen.update()
      return [later.form, later.screen.form].map(each => listed(each?.relationships)?.join())
    }
    const present = 'Parent: Sharita Bhat'
    expect(await namesShown()).toEqual([present, present])
    findServer()
    await device.synchronise()
    expect(await namesShown()).toEqual([present, present])
  })
})

it('keep their names, and the save its success, when a relative cannot be read', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { edit, errors, page } = await aDesk({ platform: 'android' })
  const { screen, form } = await edit(people.meera.uuid)
  await lookUp(form.relationships, aRow(form.relationships, 'Parent'), 'ZAN200900')
  const { AndroidOfflineService: shell } = page
  const read = shell.getPatientByUuid
  vi.spyOn(shell, 'getPatientByUuid').mockImplementation((uuid, key) =>
    uuid === people.meena.uuid ? '{"patient":' : read.call(shell, uuid, key),
  )
  await screen.update()
  expect([listed(screen.form?.relationships), errors()]).toEqual([['Parent: Meena Kumari'], []])
})

it('reads one that leads to this patient backwards, and marks it when it is removed', async () => {
  const { edit, device, page } = await aDesk()
  await page.navigation.go('newpatient')
  const stored = await device.store.getPatientByUuid(people.meera.uuid)
  const relationshipType = page.settings.relationshipTypes[0]
  const saved = {
    uuid: 'r1',
    relationshipType,
    personA: { uuid: 'other', display: 'Meena' },
    personB: { uuid: people.meera.uuid },
  }
  await device.store.createPatient({ patient: stored?.patient ?? people.meera, relationships: [saved] })
  const { screen, form } = await edit(people.meera.uuid)
  expect(listed(form.relationships)).toEqual(['Child: Meena'])
  for (const each of form.relationships.saved) form.relationships.removeRelationship(each)
  await screen.update()
  expect((await device.store.getPatientByUuid(people.meera.uuid))?.relationships).toMatchObject([
    { uuid: 'r1', voided: true },
  ])
  expect(listed(screen.form?.relationships)).toEqual([])
})

it('finds the exact number, drops a late answer, and tells "nobody" from "no answer"', async () => {
  const { newPatient, device, server } = await aDesk()
  const editor = (await newPatient()).form.relationships
  const row = aRow(editor, 'Sibling')
  const samir = server.hospital.patients.find(people.samir.uuid) ?? people.samir
  server.hospital.patients.write({ ...samir, display: 'ZAN2009001', identifiers: [{ identifier: 'ZAN2009001' }] })
  await lookUp(editor, row, 'zan200900')
  expect(row.personB?.uuid).toBe(people.meena.uuid)

  await lookUp(editor, row, 'mee')
  expect([row.personB, row.candidates.map(({ description }) => description)]).toEqual([
    undefined,
    expect.arrayContaining([expect.stringMatching(/^Meena .+, \d+, Female, \w+, ZAN200900$/)]),
  ])

  const answer = server.faults.hold('*/search/patient')
  const late = lookUp(editor, row, 'ZAN201344')
  editor.typeIdentifier(row, 'XYZ')
  answer()
  await late
  expect(row.personB).toBeUndefined()
  const findServer = device.loseServer()
  await editor.searchByPatientIdentifier(row)
  expect(row.lookup).toBe('needsServer')
  findServer()
  await editor.searchByPatientIdentifier(row)
  expect(row.lookup).toBe('empty')

  editor.clearRelationshipRow(row, null)
  expect([editor.patient.newlyAddedRelationships, row.patientIdentifier]).toEqual([[row], ''])
})

it('is saved only with its person, for whom a save waits while the search goes on', async () => {
  const { newPatient, device, server, errors } = await aDesk()
  const screen = await newPatient()
  const row = aRow(screen.form.relationships, 'Sibling')
  const saveDuringSearch = async (identifier: string) => {
    const answer = server.faults.hold('*/search/patient')
    void lookUp(screen.form.relationships, row, identifier)
    const saved = screen.create()
    answer()
    await saved
  }
  await saveDuringSearch('XYZ')
  expect(errors()).toEqual(['REGISTRATION_LABEL_VALID_PATIENT_IDENTIFIER'])
  await saveDuringSearch('mee')
  expect(errors()).toEqual(['REGISTRATION_WHICH_PERSON_KEY'])
  await saveDuringSearch('ZAN200900')
  expect(errors()).toEqual([])
  expect((await device.store.getPatientByUuid(String(screen.form.patient.uuid)))?.relationships).toMatchObject([
    { personB: { uuid: people.meena.uuid } },
  ])
})
