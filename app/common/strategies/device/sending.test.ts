import { describe, expect, it } from 'vitest'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { attributeTypes, identifierTypes } from '../../../../sandbox/server/hospital/registry'
import { Identifiers } from '../../domain/registration/identifiers'
import { Patient } from '../../domain/registration/patient'
import type { EncounterDraft } from '../../records/encounter'
import { anObservation } from '../../records/testRecords'
import { aDevice, platforms } from './testDevice'

const patientConfiguration = { identifierTypes, attributeTypes }

describe.each(platforms)('from a village without a network, on %s', platform => {
  async function aClinic() {
    const device = await aDevice(platform, { patientConfiguration, dbNameService: { getDbName: async () => 'OPD_db' } })
    await device.logIn('nurse', 'Nurse123')
    const { services, store, server } = device
    await services.offlineReferenceDataInitialization(true)
    await services.sessionService.loadProviders()
    server.journal.clear()
    const takeBack = server.faults.add({ request: '*', cut: true })
    const identifiers = new Identifiers({ patientConfiguration, preferences: { hasOldIdentifier: false, identifierPrefix: 'VIL' } })
    const newPatient = () => new Patient({ age: services.age, identifiers }).create()
    /** The network is there for a while. */
    const push = async () => {
      takeBack()
      expect(await services.offlinePush()).toBe('succeeded')
    }
    return { services, store, server, newPatient, push }
  }

  it('a patient registered and then corrected arrives in one request, complete, and comes back as the server has it', async () => {
    const { services, store, server, newPatient, push } = await aClinic()
    const entered = { gender: 'F', birthdate: new Date(1992, 3, 17), address: { cityVillage: 'Rampur' }, phoneNumber: '98', householdSize: 4 }
    const form = Object.assign(newPatient(), entered, { givenName: 'Mena', image: `data:image/jpeg;base64,${btoa('photo')}` })
    const { data } = await services.patientServiceStrategy.create(form)
    const uuid = String(data?.patient.uuid)
    const { patient } = await services.patientServiceStrategy.get(uuid)
    const correction = Object.assign(newPatient(), entered, { uuid, givenName: 'Meena', image: '/patientImage' })
    await services.patientServiceStrategy.update(correction, patient, attributeTypes)
    await push()

    expect(server.journal.sentTo('patientprofile').map(({ path }) => path)).toEqual(['/openmrs/ws/rest/v1/zanvikcore/patientprofile/'])
    const known = server.hospital.patients.find(uuid)
    expect(known).toMatchObject({
      identifiers: [{ identifier: expect.stringMatching(/^VIL\d+/) }],
      person: { preferredName: { givenName: 'Meena' }, preferredAddress: { cityVillage: 'Rampur' }, birthdate: expect.stringContaining('1992-04-17') },
    })
    expect(known?.person.attributes?.map(({ value }) => String(value))).toEqual(['98', '4'])
    expect(String(server.hospital.patients.pictures.get(uuid))).toBe('photo')

    await services.offlineLocationInitialization()
    await services.offlineSyncInitialization(false)
    expect((await store.getPatientByUuid(uuid))?.patient.identifiers?.[0]?.identifier).toBe(known?.identifiers?.[0]?.identifier)
  })

  it('two consultations and a registration visit arrive as one encounter, with everything that any of them recorded', async () => {
    const { services, store, server, push } = await aClinic()
    const patientUuid = server.hospital.population.uuidAt(0)
    const test = (name: string) => ({ concept: { uuid: conceptUuid(name), name } })
    const save = async (changes: Partial<EncounterDraft>) => (await services.encounterService.create({ patientUuid, ...changes })).data
    const tea = { drugNonCoded: 'Tea', drug: null, dosingInstructions: {}, duration: 5, durationUnits: 'Day(s)' }
    const diagnosis = { freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED', existingObs: null, diagnosisDateTime: null }
    const first = await save({ zanvikDiagnoses: [diagnosis], drugOrders: [tea], orders: [test('Haemoglobin')], observations: [anObservation('Pulse', 72)] })
    const { encounterUuid } = first
    await save({
      encounterUuid,
      zanvikDiagnoses: [{ ...diagnosis, freeTextAnswer: 'Thin' }],
      orders: first.orders,
      drugOrders: [{ ...tea, drugNonCoded: 'Honey' }],
    })
    await save({ encounterUuid, orders: [], drugOrders: [], observations: [anObservation('Height', 160)] })
    await push()

    const posts = server.journal.sentTo('zanvikencounter')
    expect(posts).toHaveLength(1)
    for (const record of [server.hospital.encounters.find(encounterUuid), (await store.getEncounterByEncounterUuid(encounterUuid))?.encounter]) {
      expect(record?.observations?.map(({ value }) => value)).toEqual([72, 160])
      expect(record?.drugOrders?.map(({ drugNonCoded, uuid }) => [drugNonCoded, Boolean(uuid)])).toEqual([
        ['Tea', true],
        ['Honey', true],
      ])
      expect(record?.zanvikDiagnoses?.map(({ freeTextAnswer }) => freeTextAnswer)).toEqual(['Tired', 'Thin'])
      expect(record?.orders).toHaveLength(1)
    }
    await save({ encounterUuid, observations: [anObservation('Weight', 50)] })
    expect(await services.offlinePush()).toBe('succeeded')
    expect(server.journal.sentTo('zanvikencounter').at(-1)?.body).toMatchObject({ orders: [], drugOrders: [], zanvikDiagnoses: [] })
  })
})
