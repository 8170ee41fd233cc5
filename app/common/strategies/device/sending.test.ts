/*
 * Lets a nurse work on a device that has lost its server, gives the network back, and compares
 * what the server then holds with what the device shows. `aClinic` loads what the device needs
 * while the server can still be reached, and only then cuts it off; `push` restores the connection
 * and sends. `aConsultingRoom` builds on it with a first consultation already saved. The tests
 * look at both ends: the requests in the server's journal, and the records on either side, brought
 * into one short form so that they can be compared.
 */
import { describe, expect, it } from 'vitest'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { withoutVoided } from '../../../../sandbox/server/hospital/records/findings'
import { attributeTypes, identifierTypes } from '../../../../sandbox/server/hospital/registry'
import { aDevice, asValues, platforms } from '../../../../tests/device/testDevice'
import { DrugOrder } from '../../domain/orders/drugOrder'
import { Identifiers } from '../../domain/registration/identifiers'
import { Patient } from '../../domain/registration/patient'
import type { EncounterDraft, EncounterTransaction, ObservationRecord } from '../../records/encounter'

const NOW = new Date(2026, 11, 26, 10)
const patientConfiguration = { identifierTypes, attributeTypes }

describe.each(platforms)('from a village without a network, on %s', { timeout: 30_000 }, platform => {
  async function aClinic() {
    const device = await aDevice({ platform, time: NOW, services: [asValues({ patientConfiguration })] })
    const services = await device.logIn('nurse')
    const { store, server } = device
    // Reference data and providers must be loaded before the server is lost, as nothing can fetch
    // them afterwards.
    await services.offlineReferenceDataInitialization(true)
    await services.sessionService.loadProviders()
    // Drops the requests made by login and loading, so that the journal holds just what a test
    // sends.
    server.journal.clear()
    const takeBack = device.loseServer()
    const identifiers = new Identifiers({
      patientConfiguration,
      preferences: { hasOldIdentifier: false, identifierPrefix: 'VIL' },
    })
    const newPatient = () => new Patient({ age: services.age, identifiers }).create()
    /** The network is there for a while. */
    const push = async () => {
      // Has to come before sending, which would otherwise find no server. A test may push twice,
      // so this must bear being called again.
      takeBack()
      expect(await services.offlinePush()).toBe('succeeded')
    }
    return { services, store, server, newPatient, push }
  }

  it('a patient registered and then corrected arrives in one request, complete, and comes back as the server has it', async () => {
    const { services, store, server, newPatient, push } = await aClinic()
    // Used for both forms, because a correction hands in the whole form again and not just the
    // changed name.
    const entered = {
      gender: 'F',
      birthdate: new Date(1992, 3, 17),
      address: { cityVillage: 'Rampur' },
      phoneNumber: '98',
      householdSize: 4,
    }
    const form = Object.assign(newPatient(), entered, {
      givenName: 'Mena',
      image: `data:image/jpeg;base64,${btoa('photo')}`,
    })
    const { data } = await services.patientServiceStrategy.create(form)
    const uuid = String(data?.patient.uuid)
    // The screen gives back the address of the picture in place of its data. The photo from the
    // first save must outlive this, which the check of `pictures` makes sure of.
    const correction = Object.assign(newPatient(), entered, { uuid, givenName: 'Meena', image: '/patientImage' })
    await services.patientServiceStrategy.update(uuid, () => correction, attributeTypes)
    await push()

    // Two saves become one request, and its path ends without a uuid: the server is asked to
    // create the patient, with the correction already in it.
    expect(server.journal.sentTo('patientprofile').map(({ path }) => path)).toEqual([
      '/openmrs/ws/rest/v1/zanvikcore/patientprofile/',
    ])
    const known = server.hospital.patients.find(uuid)
    // Month 3 is April, hence 1992-04-17. The identifier needs the prefix VIL and at least one
    // digit after it.
    expect(known).toMatchObject({
      identifiers: [{ identifier: expect.stringMatching(/^VIL\d+/) }],
      person: {
        preferredName: { givenName: 'Meena' },
        preferredAddress: { cityVillage: 'Rampur' },
        birthdate: expect.stringContaining('1992-04-17'),
      },
    })
    // Phone and size of household arrive in the order in which they were entered; the number 4 is
    // compared as text.
    expect(known?.person.attributes?.map(({ value }) => String(value))).toEqual(['98', '4'])
    expect(String(server.hospital.patients.pictures.get(uuid))).toBe('photo')

    // Fetches the patient back, to see that the device ends up with the identifier under which the
    // server knows the patient.
    await services.offlineLocationInitialization()
    await services.offlineSyncInitialization(false)
    expect((await store.getPatientByUuid(uuid))?.patient.identifiers?.[0]?.identifier).toBe(
      known?.identifiers?.[0]?.identifier,
    )
  })

  describe('the saves of one encounter', () => {
    const concept = (name: string) => ({ uuid: conceptUuid(name), name })
    const entered = (name: string, value: unknown) => ({ concept: concept(name), value, isObservation: true })
    /** The notes are the one thing that a consultation hands in without the name of its concept. */
    const note = (name: string, value: string, uuid?: string) => ({ concept: { uuid: conceptUuid(name) }, value, uuid })
    const prescribed = (drugNonCoded: string) =>
      DrugOrder.createFromUIObject({ drugNonCoded, duration: 5, durationUnit: 'Day(s)', scheduledDate: NOW })
    // `existingObs` is `null`, so a second diagnosis of the same illness does not say which one it
    // replaces. The saves must find that out by the coded answer.
    const diagnosed = (name: string, certainty = 'PRESUMED') => ({
      codedAnswer: { uuid: conceptUuid(name) },
      order: 'PRIMARY',
      certainty,
      existingObs: null,
      diagnosisDateTime: null,
      comments: '',
    })
    const admitted = (text: string) => ({
      code: 'ADMIT',
      conceptName: 'Admit Patient',
      additionalObs: [note('Disposition Note', text)],
    })

    /** What a clinician would read off the record. */
    const summary = (record: EncounterTransaction | undefined) => ({
      observations: withoutVoided(record?.observations ?? []).map(({ concept, value }) => `${concept.name} ${value}`),
      diagnoses: record?.zanvikDiagnoses?.map(({ codedAnswer, certainty }) => `${codedAnswer?.name} ${certainty}`),
      tests: record?.orders?.map(({ concept, urgency }) => `${concept.name} ${urgency}`),
      drugs: record?.drugOrders?.map(({ drugNonCoded }) => drugNonCoded),
      disposition: withoutVoided(record?.disposition?.additionalObs ?? []).map(({ value }) => value),
    })

    async function aConsultingRoom() {
      const clinic = await aClinic()
      const { services, store, server } = clinic
      const patientUuid = server.hospital.population.uuidAt(0)
      const open = async () =>
        (
          await services.encounterService.find({
            patientUuid,
            providerUuids: [String(services.session.currentProvider?.uuid)],
          })
        ).data

      /**
       * A consultation hands in what was entered since `shown` was read, all observations that it shows, and the unsent
       * tests without their urgency.
       */
      async function consult(shown: Awaited<ReturnType<typeof open>>, changes: Partial<EncounterDraft>) {
        const { encounterUuid, visitUuid, providers, encounterDateTime, disposition, observations, orders = [] } = shown
        // A test without a uuid is not yet known to the server. Its urgency is dropped on purpose
        // here, so that the STAT of the first save has to be kept by the device.
        const unsent = orders
          .filter(({ uuid }) => !uuid)
          .map(({ concept, commentToFulfiller }) => ({ concept, commentToFulfiller }))
        const carried = {
          encounterUuid,
          visitUuid,
          providers,
          encounterDateTime,
          disposition,
          observations,
          orders: unsent,
        }
        // The order of spreading matters: `changes` comes last and replaces what was carried over
        // or left empty. Empty lists of diagnoses and drugs mean that nothing was entered, not
        // that earlier ones are gone.
        const empty = { zanvikDiagnoses: [], drugOrders: [], extensions: { mdrtbSpecimen: [] }, context: {} }
        return (await services.encounterService.create({ patientUuid, ...carried, ...empty, ...changes })).data
      }

      // Reads the encounter afresh and hands in its new observations alone, unlike a consultation,
      // which repeats what it shows.
      async function register(...observations: ObservationRecord[]) {
        const { encounterUuid, encounterDateTime } = await open()
        await services.encounterService.create({
          patientUuid,
          encounterUuid,
          encounterDateTime,
          orders: [],
          drugOrders: [],
          extensions: {},
          observations,
        })
      }

      const first = await consult(await open(), {
        observations: [entered('Pulse', 72), note('Consultation Note', 'Pale')],
        zanvikDiagnoses: [diagnosed('Anaemia')],
        orders: [{ concept: concept('Haemoglobin'), urgency: 'STAT' }],
        drugOrders: [prescribed('Tea')],
        disposition: admitted('Ward 7'),
      })
      // Both sides are looked up by the uuid of the first save, so the encounter has to keep it
      // when it is sent.
      const onDevice = async () => summary((await store.getEncounterByEncounterUuid(first.encounterUuid))?.encounter)
      const atServer = () => summary(server.hospital.encounters.find(first.encounterUuid))
      return { ...clinic, patientUuid, first, consult, register, onDevice, atServer }
    }

    it('arrive as one, with everything that two consultations and a registration visit recorded', async () => {
      const { server, push, first, consult, register, onDevice, atServer } = await aConsultingRoom()
      // `first` is passed on as the state of the screen, so its observations are handed in again
      // and must not be doubled.
      await consult(first, { zanvikDiagnoses: [diagnosed('Malaria')], drugOrders: [prescribed('Honey')] })
      await register(entered('Height', 160))
      await push()

      expect(server.journal.sentTo('zanvikencounter')).toHaveLength(1)
      // The second save named only Malaria and Honey, and the third only Height. Anaemia, Tea and
      // the ward are there because the saves were joined and did not replace one another.
      expect(atServer()).toEqual({
        observations: ['Pulse 72', 'Consultation Note Pale', 'Height 160'],
        diagnoses: ['Anaemia PRESUMED', 'Malaria PRESUMED'],
        tests: ['Haemoglobin STAT'],
        drugs: ['Tea', 'Honey'],
        disposition: ['Ward 7'],
      })
      expect(await onDevice()).toEqual(atServer())
    })

    it('double nothing when the screen stays open while the first one is sent', async () => {
      const { services, server, push, patientUuid, first, consult, onDevice, atServer } = await aConsultingRoom()
      // Sends the first save while `first` stays as it was read before, like a screen that nobody
      // has reloaded.
      await push()
      await consult(first, {
        observations: [note('Consultation Note', 'Very pale', first.observations?.[1]?.uuid)],
        zanvikDiagnoses: [diagnosed('Anaemia', 'CONFIRMED')],
        drugOrders: [prescribed('Honey')],
        disposition: admitted('Ward 8'),
      })
      // The note is replaced by its uuid and Anaemia turns from presumed to confirmed, so both
      // stay single. Honey is a new drug and joins Tea.
      const expected = {
        observations: ['Pulse 72', 'Consultation Note Very pale'],
        diagnoses: ['Anaemia CONFIRMED'],
        tests: ['Haemoglobin STAT'],
        drugs: ['Tea', 'Honey'],
        disposition: ['Ward 8'],
      }
      expect(await onDevice()).toEqual(expected)
      // The list must have exactly one entry, so the presumed diagnosis may not remain beside the
      // confirmed one.
      expect((await services.diagnosisService.getDiagnoses(patientUuid)).data).toMatchObject([
        { certainty: 'CONFIRMED' },
      ])

      await push()
      // The second request leaves out the test and the Tea that went with the first; sent again,
      // they would stand twice in the record.
      expect(server.journal.sentTo('zanvikencounter').at(-1)?.body).toMatchObject({
        orders: [],
        drugOrders: [{ drugNonCoded: 'Honey' }],
      })
      expect(atServer()).toEqual(expected)
    })
  })
})
