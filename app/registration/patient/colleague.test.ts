import { expect, it } from 'vitest'
import { conceptNamed } from '../../../sandbox/server/hospital/dictionary'
import { attributeRecord, identifierRecord } from '../../../sandbox/server/hospital/people/patientRecord'
import { DATABASE } from '../../../tests/device/testDevice'
import type { NamedRecord, Results } from '../../common/records/common'
import type { PatientRecord } from '../../common/records/patient'
import { identifierTypes, people } from '../../common/records/testRecords'
import { aDesk, type Desk } from '../testDesk'

const schools = conceptNamed('School').answers as readonly NamedRecord[]

/** The patient after a colleague's work at the server, in which nothing is as it was after another number. */
function changed(patient: PatientRecord, number: 1 | 2): PatientRecord {
  const { identifiers = [], person } = patient
  const day = `2000-0${number}-01T00:00:00.000+0530`
  const values = {
    education: schools[number],
    phoneNumber: `980000000${number}`,
    schemeValidUntil: day,
    // An answer of long ago, without a concept.
    occupation: 'Weaver',
  }
  return {
    ...patient,
    identifiers: [
      ...identifiers.slice(0, 1).map(each => ({ ...each, preferred: number === 1 })),
      identifierRecord('card', identifierTypes.nationalId.uuid, `77-${number}`),
    ],
    person: {
      ...person,
      gender: number === 1 ? 'F' : 'O',
      birthdate: day,
      birthdateEstimated: number === 2,
      birthtime: day,
      dead: number === 2,
      deathDate: number === 2 ? day : null,
      names: [{ ...person.names?.[0], uuid: `name ${number}`, givenName: `Asha ${number}` }],
      addresses: [
        { ...person.addresses?.[0], uuid: `address ${number}`, cityVillage: 'Banjkot', address1: `House ${number}` },
      ],
      attributes: Object.entries(values).map(([type, value]) => attributeRecord(type, type, value)),
    },
  }
}

function contentOf({ identifiers, person }: PatientRecord) {
  const {
    addresses,
    attributes = [],
    birthdate,
    birthdateEstimated,
    birthtime,
    dead,
    deathDate,
    gender,
    names,
  } = person
  const values = attributes.map(({ attributeType, value }) => [
    attributeType.name,
    String((value as NamedRecord).uuid ?? value).slice(0, 'YYYY-MM-DD'.length),
  ])
  return {
    ...{ birthdate, birthdateEstimated, birthtime, dead, deathDate, gender },
    names: names?.map(({ givenName, familyName }) => `${givenName} ${familyName}`),
    places: addresses?.map(({ address1, cityVillage }) => `${address1}, ${cityVillage}`),
    numbers: identifiers?.map(({ identifier }) => identifier),
    attributes: Object.fromEntries(values),
  }
}

const downloaded = async ({ device, server: { hospital } }: Desk) => {
  hospital.changePatient(changed(hospital.patients.find(people.meena.uuid) ?? people.meena, 1))
  await device.synchronise()
  return people.meena.uuid
}

/** With what other programs have left in it: blanks, empty texts, and a second number of a kind. */
const untidy = async (desk: Desk) => {
  const { hospital } = desk.server
  const { identifiers = [], person, ...patient } = changed(hospital.patients.find(people.meena.uuid) ?? people.meena, 1)
  hospital.changePatient({
    ...patient,
    identifiers: [...identifiers, identifierRecord('old card', identifierTypes.nationalId.uuid, '76-1')],
    person: {
      ...person,
      names: [{ ...person.names?.[0], givenName: 'Asha 1 ', middleName: ' ' }],
      attributes: person.attributes?.map(each => ({
        ...each,
        value: each.attributeType.name === 'phoneNumber' ? '' : each.value,
      })),
    },
  })
  await desk.device.synchronise()
  return patient.uuid
}

const registered = async ({ device, newPatient, server }: Desk) => {
  const screen = await newPatient({ phoneNumber: '9800000001' })
  await screen.create()
  server.faults.add({ request: 'POST *patientprofile*', times: 1, cut: true, afterStoring: true })
  await device.synchronise()
  return String(screen.form.patient.uuid)
}

/** The app was killed in an edit, after that had announced itself to the push and before it was stored. */
const cutShort = async (desk: Desk) => {
  const patientUuid = await downloaded(desk)
  const { constants, eventQueue } = desk.device.openPage()
  const url = `${constants.RESTWS_V1}/zanvikcore/patientprofile/${patientUuid}`
  await eventQueue.addToEventQueue({ url, patientUuid, dbName: DATABASE })
  return patientUuid
}

it.each([
  ['a patient', 'chrome-app', downloaded],
  ['a patient after an edit that was cut short', 'chrome-app', cutShort],
  ['a patient', 'android', downloaded],
  ['an untidy record', 'chrome-app', untidy],
  ['a new patient whose post was never answered', 'chrome-app', registered],
] as const)('an edit of %s on %s leaves all else as a colleague has changed it', async (_, platform, prepare) => {
  const desk = await aDesk({ platform })
  const { patients } = desk.server.hospital
  const uuid = await prepare(desk)
  const hers = changed(patients.find(uuid) ?? people.meena, 2)
  desk.server.hospital.changePatient(hers)
  const { screen, form } = await desk.edit(uuid)
  form.setName('familyName', 'Rana')
  await screen.update()
  expect(await desk.device.synchronise()).toBe('succeeded')
  expect(contentOf(patients.find(uuid) ?? people.meena)).toEqual({ ...contentOf(hers), names: ['Asha 2 Rana'] })
  // An earlier name or address may be voided by now.
  const number = { identifier: hers.identifiers?.[0]?.identifier, preferred: false }
  expect(desk.server.journal.sentTo('patientprofile').at(-1)?.body).toMatchObject({
    patient: {
      identifiers: expect.arrayContaining([expect.objectContaining(number)]),
      person: { names: [{ uuid: 'name 2' }], addresses: [{ uuid: 'address 2' }] },
    },
  })
})

it('an edit that was cut short takes nothing back', async () => {
  const desk = await aDesk()
  const { hospital } = desk.server
  const uuid = await cutShort(desk)
  const hers = changed(hospital.patients.find(uuid) ?? people.meena, 2)
  hospital.changePatient(hers)
  expect(await desk.device.synchronise()).toBe('succeeded')
  expect(contentOf(hospital.patients.find(uuid) ?? people.meena)).toEqual(contentOf(hers))
})

it('shows what a colleague has changed after an edit of a patient of whom the event log tells this device nothing', async () => {
  const desk = await aDesk({ place: 'Village Clinic' })
  const { patients } = desk.server.hospital
  const screen = await desk.newPatient()
  await screen.create()
  await desk.device.synchronise()
  const uuid = String(screen.form.patient.uuid)
  desk.server.hospital.changePatient(changed(patients.find(uuid) ?? people.meena, 2))
  const editing = await desk.edit(uuid)
  editing.form.setName('familyName', 'Rana')
  await editing.screen.update()
  await desk.device.synchronise()
  const { form } = await desk.edit(uuid)
  expect(form.patient).toMatchObject({ givenName: 'Asha 2', familyName: 'Rana', phoneNumber: '9800000002' })
})

it('an edit brings no patient back whom a colleague has deleted', async () => {
  const desk = await aDesk()
  const { hospital } = desk.server
  const uuid = await downloaded(desk)
  const { screen, form } = await desk.edit(uuid)
  hospital.changePatient({ ...(hospital.patients.find(uuid) ?? people.meena), voided: true })
  form.setName('familyName', 'Rana')
  await screen.update()
  await desk.device.synchronise()
  expect([hospital.patients.find(uuid)?.voided, await desk.device.store.getPatientByUuid(uuid)]).toEqual([
    true,
    undefined,
  ])
})

it.each([
  { since: 'given up', atOpening: [], atSave: ['education'] },
  { since: 'introduced', atOpening: ['education'], atSave: [] },
])(
  'an edit leaves the attributes alone that the hospital has $since since the page was opened',
  async ({ atOpening, atSave }) => {
    const desk = await aDesk()
    const uuid = await downloaded(desk)
    const { store } = desk.device
    const types = await store.getReferenceData<Results<NamedRecord>>('PersonAttributeType')
    const leaveOut = (names: readonly string[]) => {
      const results = types?.data.results.filter(({ name }) => !names.includes(String(name)))
      return store.insertReferenceData('PersonAttributeType', { results }, null)
    }
    await leaveOut(atOpening)
    const { screen, form } = await desk.edit(uuid)
    await leaveOut(atSave)
    form.patient.givenName = 'Tara'
    await screen.update()
    const isStanding = (patient: PatientRecord | undefined) =>
      patient?.person.attributes?.some(
        ({ hydratedObject, value, voided }) =>
          !voided && [hydratedObject, (value as NamedRecord | null)?.uuid].includes(schools[1]?.uuid),
      )
    expect(isStanding((await store.getPatientByUuid(uuid))?.patient)).toBe(true)
    expect(await desk.page.offlinePush()).toBe('succeeded')
    expect(isStanding(desk.server.hospital.patients.find(uuid))).toBe(true)
  },
)
