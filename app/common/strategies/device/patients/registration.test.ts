/*
 * Runs the registration of patients against a test device on each platform, from the form through
 * the store to the event queue. `beforeEach` makes a new device with a fixed clock and stored
 * attribute types; `register` saves a form and `eventUrls` shows what is queued. The cases follow
 * a patient through creation, an edit before and after the push, a download while the form is
 * open, and a refused save.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { aDevice, asValues, type DevicePage, platforms, type TestDevice } from '../../../../../tests/device/testDevice'
import { Age } from '../../../domain/patient/age'
import { Identifiers } from '../../../domain/registration/identifiers'
import { Patient, type PatientForm } from '../../../domain/registration/patient'
import { storeOf } from '../../../offline/store/storeOf'
import { aPatient, attributeTypes, identifierTypes } from '../../../records/testRecords'

/**
 * The prefix shows in the numbers further down: a registration number of 2 gives 'ZAN2'.
 */
const source = { uuid: 's1', prefix: 'ZAN' }
const patientConfiguration = {
  identifierTypes: [{ ...identifierTypes.patientId, identifierSources: [source] }, identifierTypes.nationalId],
  attributeTypes: [
    attributeTypes.phone,
    { uuid: 'household', name: 'household', format: 'java.lang.Integer' },
    attributeTypes.education,
  ],
}

/**
 * Months count from 0, so 11 is December. The expected texts below are in local time and leave the
 * offset open.
 */
const NOW = new Date(2026, 11, 26, 10)

describe.each(platforms)('registration on %s', platform => {
  let services: DevicePage
  let store: TestDevice['store']
  let patient: Patient

  beforeEach(async () => {
    const device = await aDevice({ platform, time: NOW, services: [asValues({ patientConfiguration })] })
    services = device.openPage()
    store = storeOf(services)
    // The types must be in the store as well as in the configuration: `create` takes them from the
    // configuration, while `get` and `update` read the stored ones.
    await store.insertReferenceData('PersonAttributeType', { results: patientConfiguration.attributeTypes }, null)
    const identifiers = new Identifiers({ patientConfiguration, preferences: { hasOldIdentifier: false } })
    patient = new Patient({ age: new Age(services), identifiers })
  })

  // Assigns onto the created patient, so that she keeps her identifier objects, and `changes` win
  // over the defaults.
  const aForm = (changes: object = {}): PatientForm =>
    Object.assign(patient.create(), {
      givenName: 'Meena',
      familyName: 'Kumari',
      gender: 'F',
      address: { cityVillage: 'Rampur' },
      ...changes,
    })
  const register = async (changes?: object) =>
    (await services.patientServiceStrategy.create(aForm(changes))).data?.patient
  const eventUrls = async () => {
    // Two reads are enough to show a second event where just one is expected; a read that finds
    // nothing adds no url.
    const items = [await services.eventQueue.consumeFromEventQueue(), await services.eventQueue.consumeFromEventQueue()]
    return items.flatMap(item => (item && 'url' in item.data ? [item.data.url] : []))
  }

  it('completes and queues a new patient', async () => {
    services.session.currentProvider = { uuid: 'clerk' }
    const saved = await register({
      household: 4,
      birthtime: new Date(2026, 11, 1, 6, 30),
      education: { conceptUuid: 'a1' },
    })
    expect(saved).toMatchObject({
      auditInfo: { creator: { uuid: 'clerk' } },
      person: { uuid: saved?.uuid, auditInfo: { creator: { uuid: 'clerk' } } },
    })
    const { auditInfo, birthtime, names, addresses } = saved?.person ?? {}
    expect(auditInfo).toMatchObject({ dateCreated: expect.stringMatching(/^2026-12-26T10:00:00[+-]\d\d:\d\d$/) })
    expect(birthtime).toMatch(/^2026-12-01T06:30:00\.000[+-]\d{4}$/)
    expect([names?.[0]?.uuid, addresses?.[0]?.uuid]).toEqual([expect.any(String), expect.any(String)])
    expect(saved?.person).not.toHaveProperty('personDateCreated')
    // The server makes the number of the card; nobody gave an identity card.
    expect(saved?.identifiers).toEqual([
      expect.objectContaining({ selectedIdentifierSource: source, preferred: true, extraIdentifiers: {} }),
    ])
    expect(await eventUrls()).toEqual(['/openmrs/ws/rest/v1/zanvikcore/patientprofile/'])
    const read = await services.patientServiceStrategy.get(String(saved?.uuid))
    // In the order of the configured types: no phone was given, `household` comes back as a number
    // and the coded answer as an object with its uuid.
    expect(read.patient.person.attributes?.map(({ value }) => value)).toEqual([
      undefined,
      4,
      { display: null, uuid: 'a1' },
    ])
  })

  it('sends a patient that was edited before the first push as a new one, with everything', async () => {
    const created = await register({ image: 'data:image/jpeg;base64,AAAA' })
    const { patient: read } = await services.patientServiceStrategy.get(String(created?.uuid))
    // This form carries only an address for the photo, so the 'AAAA' expected below has to come
    // from the earlier, unsent save.
    const form = aForm({
      uuid: read.uuid,
      familyName: 'Rai',
      registrationDate: new Date(2026, 11, 25, 9),
      image: '/patientImage?patientUuid=1',
    })
    const { data } = await services.patientServiceStrategy.update(
      read.uuid,
      () => form,
      patientConfiguration.attributeTypes,
    )
    expect(data?.patient.person).toMatchObject({
      preferredName: { familyName: 'Rai', uuid: created?.person.names?.[0]?.uuid },
      preferredAddress: { cityVillage: 'Rampur' },
    })
    const posted = await store.getPatientByUuidForPost(read.uuid)
    expect(posted).toMatchObject({
      image: 'AAAA',
      patient: { identifiers: [{ identifierSourceUuid: 's1', identifierPrefix: 'ZAN' }] },
    })
    // Taken from the form's `registrationDate`, 9 o'clock on the day before, and not from the
    // clock.
    expect(posted?.patient.person.auditInfo).toEqual({ dateCreated: expect.stringMatching(/^2026-12-25T09:00:00/) })
    // Two saves have left one event, still addressed as a new patient.
    expect(await eventUrls()).toEqual(['/openmrs/ws/rest/v1/zanvikcore/patientprofile/'])
  })

  it('sends the edit of a patient that the server has as an update', async () => {
    const created = await register()
    const item = await services.eventQueue.consumeFromEventQueue()
    // Taking the event off the queue stands for a finished push, so the update below finds nothing
    // unsent.
    await services.eventQueue.removeFromQueue(item as never)
    const { patient: read } = await services.patientServiceStrategy.get(String(created?.uuid))
    await services.patientServiceStrategy.update(
      read.uuid,
      () => aForm({ uuid: read.uuid }),
      patientConfiguration.attributeTypes,
    )
    expect(await eventUrls()).toEqual([`/openmrs/ws/rest/v1/zanvikcore/patientprofile/${read.uuid}`])
  })

  it('keeps the number that the server gave while the form was open', async () => {
    const created = await register()
    const { patient: read } = await services.patientServiceStrategy.get(String(created?.uuid))
    const downloaded = aPatient({ uuid: read.uuid, identifier: 'ZAN77' })
    // The form below knows nothing of ZAN77; the number has to come from the stored patient that
    // `update` reads.
    await store.createPatient({ patient: downloaded })
    await services.patientServiceStrategy.update(read.uuid, () => aForm({ uuid: read.uuid, familyName: 'Rai' }), [])
    const posted = await store.getPatientByUuidForPost(read.uuid)
    expect(posted?.patient.identifiers).toMatchObject([
      { identifier: 'ZAN77', uuid: downloaded.identifiers?.[0]?.uuid },
    ])
    // Store and search must agree: the number from the server finds the name from the edit.
    expect((await services.patientServiceStrategy.search({ params: { q: 'ZAN77' } })).pageOfResults).toMatchObject([
      { familyName: 'Rai' },
    ])
  })

  it('keeps the earlier patient, findable and unsent, when an update is refused', async () => {
    // Sets the number before `generate` builds the identifier from it.
    const withNumber = (form: PatientForm, number: string) => {
      if (form.primaryIdentifier) form.primaryIdentifier.registrationNumber = number
      form.primaryIdentifier?.generate()
      return form
    }
    await services.patientServiceStrategy.create(withNumber(aForm(), '1'))
    const { data } = await services.patientServiceStrategy.create(withNumber(aForm({ givenName: 'Samir' }), '2'))
    const before = await services.eventQueue.getCount()
    // Gives the second patient the number 1, which makes ZAN1, the identifier of the first.
    const clash = withNumber(aForm({ uuid: data?.patient.uuid, givenName: 'Other' }), '1')
    await expect(
      services.patientServiceStrategy.update(String(data?.patient.uuid), () => clash, []),
    ).rejects.toMatchObject({
      code: 201,
    })
    // The refused form was named 'Other'; finding 'samir' with ZAN2 shows that the earlier record
    // is still in place.
    const { pageOfResults } = await services.patientServiceStrategy.search({
      params: { q: 'samir', addressFieldName: 'cityVillage' },
    })
    expect(pageOfResults).toMatchObject([{ uuid: data?.patient.uuid, identifier: 'ZAN2' }])
    expect(await services.eventQueue.getCount()).toBe(before)
    await expect(services.patientServiceStrategy.create(withNumber(aForm(), '1'))).rejects.toMatchObject({ code: 201 })
    // A refused creation must not leave an event behind either.
    expect(await services.eventQueue.getCount()).toBe(before)
  })
})
