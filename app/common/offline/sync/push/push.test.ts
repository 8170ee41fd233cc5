import { IDBObjectStore } from 'fake-indexeddb'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createServer, type SandboxServer } from '../../../../../sandbox/server'
import type { NearServer } from '../../../../../sandbox/server/adapter'
import { conceptUuid } from '../../../../../sandbox/server/hospital/dictionary'
import { drugs } from '../../../../../sandbox/server/hospital/ordering/pharmacy'
import { withoutVoided } from '../../../../../sandbox/server/hospital/records/findings'
import * as registry from '../../../../../sandbox/server/hospital/registry'
import { nativeObjects } from '../../../../../sandbox/tablet/nativeObjects'
import {
  aDevice,
  asValues,
  DATABASE,
  type DevicePage,
  platforms,
  type TestDevice,
} from '../../../../../tests/device/testDevice'
import { withOwnKeys } from '../../../../../tests/device/withOwnKeys'
import { mergeDownload, mergeSavedEncounter } from '../../../domain/encounterMerge'
import { stopOf } from '../../../domain/merge/drugs/drugOrderChanges'
import { everyObservation } from '../../../domain/merge/observations/observationContent'
import { withdrawalOf } from '../../../domain/merge/testOrders'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  TestOrderRecord,
  VisitRecord,
} from '../../../records/encounter'
import type { PatientRecord } from '../../../records/patient'
import { anEncounter, anObservation, aPatient, identifierTypes } from '../../../records/testRecords'
import { DateUtil } from '../../../util/dates/dateUtil'
import type { PushEvent } from '../../queue/pushEvent'
import { memoryDatabases } from '../../store/core/memoryDatabases'
import { noRoomLeft } from '../../store/core/storeFailure'
import { storeOf } from '../../store/storeOf'

let server: SandboxServer
let device: TestDevice
let page: DevicePage
/** Takes the place of the way to the server for the next post. */
let nextPost: ((pass: () => Promise<Response>) => Promise<Response>) | undefined

const network: NearServer['app'] = {
  async fetch(request, connection) {
    const pass = async () => server.app.fetch(request.clone(), connection)
    const carry = request.method === 'POST' ? nextPost : undefined
    if (!carry) return pass()
    nextPost = undefined
    return carry(pass)
  },
}

async function prepare(platform: (typeof platforms)[number]) {
  server = createServer({ patients: 3 })
  device = await aDevice({ platform, server, network, time: new Date('2026-12-26T10:00:00Z') })
  await device.logIn('doctor')
  page = device.openPage()
  server.journal.clear()
}

const ENCOUNTERS = 'POST *zanvikencounter'
const PROFILES = 'POST *patientprofile/*'
const known = () => server.hospital.population.uuidAt(0)
const test = (name: string): TestOrderRecord => ({ concept: { uuid: conceptUuid(name), name } })
const drug = (number: number, duration = 5) => ({
  drug: { uuid: drugs[number]?.uuid ?? '' },
  duration,
  durationUnits: 'Day(s)',
})
const diagnosis = (freeTextAnswer: string, certainty = 'PRESUMED') => ({
  freeTextAnswer,
  order: 'PRIMARY',
  certainty,
  existingObs: null,
  diagnosisDateTime: null,
})

const dispositionNote = (text: string) =>
  anObservation('Disposition Note', text, { concept: test('Disposition Note').concept })

/** Saves as a consultation does: over what is stored of the encounter. */
async function consult(changes: Partial<EncounterTransaction>, encounterUuid = 'first') {
  const newObservations = changes.observations?.map(({ uuid }) => String(uuid))
  const saved = anEncounter({ encounterUuid, patientUuid: known(), newObservations, ...changes })
  await page.eventQueue.saveAndQueue({ type: 'encounter', encounterUuid, dbName: DATABASE }, async () => {
    const before = (await device.store.getEncounterByEncounterUuid(encounterUuid))?.encounter
    await device.store.insertEncounterData(mergeSavedEncounter(before, saved))
  })
}

const base = '/openmrs/ws/rest/v1/zanvikcore/patientprofile/'
/** `edited` makes it an edit of somebody whom the server may have. */
async function register(patient: PatientRecord, edited?: readonly string[]) {
  const event: PushEvent = { url: edited ? base + patient.uuid : base, patientUuid: patient.uuid, dbName: DATABASE }
  await page.eventQueue.saveAndQueue(event, () => device.store.createPatient({ patient, edited }))
}

const atServer = (uuid = 'first') => server.hospital.encounters.find(uuid)
const standing = (encounter: EncounterTransaction | undefined) => ({
  tests: encounter?.orders
    ?.filter(({ dateStopped, action }) => !dateStopped && action !== 'DISCONTINUE')
    .map(({ concept }) => concept.name),
  drugs: encounter?.drugOrders?.map(order => drugs.findIndex(({ uuid }) => uuid === order.drug?.uuid)),
  observations: withoutVoided(encounter?.observations ?? []).map(({ value }) => value),
})
const sent = (path: string) => server.journal.sentTo(path)
const waiting = async () => [await page.eventQueue.getCount(), await page.eventQueue.getErrorCount()]

const diagnosesAtServer = () =>
  atServer()?.zanvikDiagnoses?.flatMap(({ voided, freeTextAnswer, certainty }) =>
    voided ? [] : `${freeTextAnswer} ${certainty}`,
  )
const changeDiagnosesAtServer = (change: Partial<DiagnosisRecord>) => {
  const stored = atServer() as EncounterTransaction
  const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
  const zanvikDiagnoses = stored.zanvikDiagnoses?.map(each => ({ ...each, ...change }))
  if (nurse) server.hospital.saveEncounter({ ...stored, drugOrders: [], zanvikDiagnoses }, nurse)
}
const cutOnce = (request: string) => server.faults.add({ request, times: 1, cut: true, afterStoring: true })
const alreadyThere = {
  status: 400,
  body: { error: { message: 'Refused', detail: 'org.hibernate.NonUniqueObjectException: …' } },
}

/** Something is saved after the server has stored the next post, and before the device hears of it. */
function saveDuringPost(save: () => Promise<unknown>) {
  nextPost = async pass => {
    const answer = await pass()
    await save()
    return answer
  }
}

describe.each(platforms)('the push on %s', platform => {
  beforeEach(() => prepare(platform))

  it('sends new patients, encounters and error logs in order, and takes in what the server made of them', async () => {
    const patient = aPatient({ givenName: 'Bimala' })
    await register({ ...patient, person: { ...patient.person, preferredName: patient.person.names?.[0] } })
    await consult({
      patientUuid: patient.uuid,
      drugOrders: [drug(0)],
      orders: [test('Haemoglobin')],
      observations: [anObservation('Note', 'Cough')],
    })
    await page.loggingService.logSyncError('/somewhere', 500, 'Broken')
    expect(await page.offlinePush()).toBe('succeeded')
    expect(server.journal.records.map(({ path }) => path.split('/').at(-2))).toEqual([
      'patientprofile',
      'zanvikcore',
      'log',
    ])
    expect(sent('patientprofile')[0]?.body).toMatchObject({
      relationships: [],
      patient: { person: expect.not.objectContaining({ preferredName: expect.anything() }) },
    })
    const stored = (await device.store.getEncounterByEncounterUuid('first'))?.encounter
    expect(stored).toMatchObject({
      visitUuid: atServer()?.visitUuid,
      drugOrders: [{ uuid: atServer()?.drugOrders?.[0]?.uuid }],
    })
    expect([await waiting(), await device.store.getAllLogs()]).toEqual([[0, 0], []])
  })

  it('leaves the visit of a sent encounter to the next download', async () => {
    await consult({ observations: [anObservation('Note', 'Cough')] })
    await page.offlinePush()
    // The event log tells nothing of a patient who lives outside the device's area.
    page.offlineService.setItem('eventLogCategories', [])
    await page.offlineSyncService.sync(false)
    expect(await device.store.getVisitByUuid(atServer()?.visitUuid ?? '')).toBeDefined()
  })

  describe('after a post whose answer never came', () => {
    it('orders nothing twice, and sends what was recorded, changed or withdrawn since', async () => {
      await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Cough')] })
      await consult({
        orders: [test('Haemoglobin'), test('Urea')],
        zanvikDiagnoses: [diagnosis('Tired'), diagnosis('Thin')],
      })
      cutOnce(ENCOUNTERS)
      expect(await page.offlinePush()).toBe('failed')
      await consult({
        drugOrders: [drug(1)],
        orders: [withdrawalOf(test('Urea'))],
        zanvikDiagnoses: [diagnosis('Tired', 'CONFIRMED')],
        disposition: { code: 'ADMIT' },
      })
      expect(await device.openPage().offlinePush()).toBe('succeeded')
      expect(standing(atServer())).toEqual({ tests: ['Haemoglobin'], drugs: [0, 1], observations: ['Cough'] })
      expect([diagnosesAtServer(), atServer()?.disposition]).toMatchObject([
        ['Tired CONFIRMED', 'Thin PRESUMED'],
        { code: 'ADMIT' },
      ])
    })

    it.each<[string, DrugOrderRecord, DrugOrderRecord]>([
      [
        'a number as text',
        { dosingInstructions: { quantity: 10, quantityUnits: 'ml' } },
        { dosingInstructions: { quantity: '10.0', quantityUnits: 'ml' } },
      ],
      ['nothing as null', { commentToFulfiller: '' }, { commentToFulfiller: null }],
      [
        'a start without seconds',
        { scheduledDate: '2026-12-26T09:15:42.500Z' },
        { scheduledDate: '2026-12-26T14:45:00.000+0530' },
      ],
      [
        'an end without seconds',
        { autoExpireDate: '2026-12-28T09:15:42.500Z' },
        { autoExpireDate: '2026-12-28T14:45:00.000+0530' },
      ],
      [
        'an end at midnight as the second before',
        { autoExpireDate: new Date(2026, 11, 28) },
        { autoExpireDate: new Date(2026, 11, 27, 23, 59, 59) },
      ],
      [
        'an end at midnight as the end of that day',
        { autoExpireDate: new Date(2026, 11, 28) },
        { autoExpireDate: new Date(2026, 11, 28, 23, 59, 59) },
      ],
    ])('knows a prescription again whose server writes %s', async (_, own, written) => {
      await consult({ drugOrders: [{ ...drug(0), ...own }] })
      cutOnce(ENCOUNTERS)
      await page.offlinePush()
      const [order] = atServer()?.drugOrders ?? []
      server.hospital.encounters.write({ ...anEncounter(), ...atServer(), drugOrders: [{ ...order, ...written }] })
      expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0]])
    })

    it.each([
      { arrives: false, read: 404, runs: ['succeeded'] },
      { arrives: false, read: 500, runs: ['succeeded'] },
      { arrives: true, read: 500, runs: ['failed', 'succeeded'] },
    ])(
      'takes a read answered with $read for "not there" only if that is so (arrived: $arrives)',
      async ({ arrives, read, runs }) => {
        await consult({ drugOrders: [drug(0)] })
        server.faults.add({ request: ENCOUNTERS, times: 1, cut: true, afterStoring: arrives })
        await page.offlinePush()
        const { messages } = page.messagingService
        server.faults.add({ request: 'GET *zanvikencounter/*', times: 1, status: read })
        for (const result of runs) expect(await page.offlinePush()).toBe(result)
        expect([standing(atServer()).drugs, sent('zanvikencounter').length, messages.error.length]).toEqual([[0], 2, 0])
      },
    )

    it('stores a diagnosis once when the server fails after the storing, and the device believes that a drug clashes', async () => {
      const hers = { ...drug(0), uuid: 'hers', effectiveStartDate: '2026-12-25T10:00:00.000+0000' }
      await device.store.insertEncounterData(
        anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [hers] }),
      )
      await consult({ drugOrders: [drug(0)], zanvikDiagnoses: [diagnosis('Cough')] })
      server.faults.add({ request: ENCOUNTERS, times: 1, status: 500, afterStoring: true })
      expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['succeeded', 'succeeded'])
      expect([atServer()?.zanvikDiagnoses?.length, standing(atServer()).drugs]).toEqual([1, [0]])
    })

    const [refused, unharmed, lost] = [{ status: 409 }, { delay: 0 }, { status: 500, afterStoring: true }]
    it.each([
      ['the drug before it', drug(1), [refused, unharmed, lost], [0, 1]],
      ['its refill', { ...drug(0), follows: 'given', scheduledDate: '2026-12-30' }, [refused, lost], [0, 0]],
    ])(
      'prescribes a drug once when the server fails after storing it alone, and also %s',
      async (_, next, posts, stored) => {
        await consult({ drugOrders: [{ ...drug(0), localUuid: 'given' }, next] })
        for (const fault of posts) server.faults.add({ request: ENCOUNTERS, times: 1, ...fault })
        expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['succeeded', 'succeeded'])
        const onDevice = await device.store.getEncounterByEncounterUuid('first')
        expect([standing(atServer()).drugs, standing(onDevice?.encounter).drugs]).toEqual([stored, stored])
      },
    )

    it('sends what was saved during a post, when the post that carried it got lost', async () => {
      await consult({ observations: [anObservation('Note', 'Cough')] })
      saveDuringPost(async () => {
        await consult({ drugOrders: [drug(0)], orders: [test('Urea')] })
        server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      })
      expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['failed', 'succeeded'])
      expect(standing(atServer())).toEqual({ tests: ['Urea'], drugs: [0], observations: ['Cough'] })
    })

    it('sends the disposition of a post that never arrived, although a colleague has withdrawn its test too', async () => {
      await consult({ orders: [test('Urea')], disposition: { code: 'HOME' } })
      await page.offlinePush()
      const previousOrderUuid = atServer()?.orders?.[0]?.uuid
      const withdrawn = { orders: [{ ...withdrawalOf(test('Urea')), previousOrderUuid }] }
      const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const hers = anEncounter({ encounterUuid: 'first', patientUuid: known(), ...withdrawn })
      if (nurse) server.hospital.saveEncounter(hers, nurse)
      await consult({ disposition: { code: 'ADMIT' }, ...withdrawn })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['failed', 'succeeded'])
      expect(atServer()?.disposition?.code).toBe('ADMIT')
    })

    it('takes no older order of the same thing for the one that was posted', async () => {
      await consult({ orders: [test('Urea')] })
      await page.offlinePush()
      const [order] = atServer()?.orders ?? []
      await consult({ orders: [{ ...test('Urea'), action: 'DISCONTINUE', previousOrderUuid: order?.uuid }] })
      await consult({ orders: [test('Urea')], drugOrders: [drug(0, 30)] })
      const elsewhere = { ...drug(0), uuid: 'given elsewhere', encounterUuid: 'first', dateStopped: '2026-01-01' }
      server.hospital.encounters.write({ ...anEncounter(), ...atServer(), drugOrders: [elsewhere] })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      await page.offlinePush()
      expect(await page.offlinePush()).toBe('succeeded')
      expect([standing(atServer()).tests, atServer()?.drugOrders?.map(({ duration }) => duration)]).toEqual([
        ['Urea'],
        [5, 30],
      ])
    })

    it('leaves one order of a test that is posted twice or ordered on another device too, and one withdrawal ends it', async () => {
      const order = test('Haemoglobin')
      const account = server.hospital.accounts.find(each => each.username === 'doctor')
      const elsewhere = () =>
        account &&
        server.hospital.saveEncounter(
          { ...anEncounter({ patientUuid: known() }), encounterUuid: 'first', orders: [order] },
          account,
        )
      await consult({ orders: [{ ...order, commentToFulfiller: 'Fasting', urgency: 'STAT' }] })
      elsewhere()
      nextPost = pass => pass().then(pass)
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      const ordered = () => atServer()?.orders?.filter(({ action, dateStopped }) => !dateStopped && action === 'NEW')
      expect(ordered()).toMatchObject([{ commentToFulfiller: 'Fasting', urgency: 'STAT' }])

      elsewhere()
      await device.store.insertEncounterData(mergeDownload(undefined, atServer() as EncounterTransaction))
      await consult({ orders: [withdrawalOf(order)] })
      expect([await page.offlinePush(), ordered()]).toEqual(['succeeded', []])
    })

    it('stores a diagnosis once that was taken back and entered again before that post', async () => {
      for (const voided of [false, true, false]) await consult({ zanvikDiagnoses: [{ ...diagnosis('Tired'), voided }] })
      cutOnce(ENCOUNTERS)
      await page.offlinePush()
      await page.offlinePush()
      expect(atServer()?.zanvikDiagnoses).toMatchObject([{ freeTextAnswer: 'Tired', voided: false }])
    })

    it.each([
      { arrives: true, since: 'PRESUMED' },
      { arrives: true, since: 'CONFIRMED' },
      { arrives: false, since: 'PRESUMED' },
    ])(
      "leaves a colleague's diagnosis of the same name as it is; arrived: $arrives, then $since",
      async ({ arrives, since }) => {
        await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
        const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
        const hers = { freeTextAnswer: 'Tired', order: 'SECONDARY', certainty: 'CONFIRMED', comments: 'Since May' }
        const encounter = anEncounter({ encounterUuid: 'first', patientUuid: known(), zanvikDiagnoses: [hers] })
        if (nurse) server.hospital.saveEncounter(encounter, nurse)
        server.faults.add({ request: ENCOUNTERS, times: 1, cut: true, afterStoring: arrives })
        await page.offlinePush()
        await consult({ zanvikDiagnoses: [diagnosis('Tired', since)] })
        expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['succeeded', 'succeeded'])
        expect(atServer()?.zanvikDiagnoses?.filter(({ voided }) => !voided)).toMatchObject([
          hers,
          { order: 'PRIMARY', certainty: since },
        ])
      },
    )

    it.each([
      ['ruled out', 'with its encounter', { diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' } }],
      ['deleted', 'with its encounter', { voided: true }],
      ['ruled out', 'later', { diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' } }],
    ])('does not bring back a diagnosis that a colleague has %s since; it was sent %s', async (_, sent, change) => {
      await consult({ observations: [anObservation('Note', 'Cough')] })
      if (sent === 'later') await page.offlinePush()
      await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
      cutOnce(ENCOUNTERS)
      await page.offlinePush()
      changeDiagnosesAtServer(change)
      expect([await page.offlinePush(), atServer()?.zanvikDiagnoses]).toMatchObject(['succeeded', [change]])
    })

    it.each([false, true])(
      'sends a diagnosis that was made anew after a colleague had deleted it; shown by the server: %s',
      async answersVoidedMembers => {
        Object.assign(server.hospital.habits, { answersVoidedMembers })
        await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
        await page.offlinePush()
        changeDiagnosesAtServer({ voided: true })
        await device.store.insertEncounterData(mergeDownload(undefined, atServer() as EncounterTransaction))
        await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
        server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
        expect([await page.offlinePush(), await page.offlinePush()]).toEqual(['failed', 'succeeded'])
        expect(diagnosesAtServer()).toEqual(['Tired PRESUMED'])
      },
    )

    it.each<[string, Partial<EncounterTransaction>, boolean, string]>([
      ['arrived in a new encounter', {}, true, 'HOME'],
      ['arrived with a diagnosis', { zanvikDiagnoses: [diagnosis('Tired')] }, true, 'HOME'],
      [
        'arrived with a test and a note',
        { orders: [test('Urea')], observations: [anObservation('Note', 'Worse')] },
        true,
        'HOME',
      ],
      ['never arrived', { zanvikDiagnoses: [diagnosis('Tired')] }, false, 'ADMIT'],
    ])("leaves a colleague's disposition alone if its own had come before: %s", async (_, more, arrives, expected) => {
      if (Object.keys(more).length) await consult({ observations: [anObservation('Note', 'Cough')] })
      await page.offlinePush()
      await consult({ disposition: { code: 'ADMIT' }, ...more })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true, afterStoring: arrives })
      await page.offlinePush()
      const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const hers = anEncounter({ encounterUuid: 'first', patientUuid: known(), disposition: { code: 'HOME' } })
      if (nurse) server.hospital.saveEncounter(hers, nurse)
      expect([await page.offlinePush(), atServer()?.disposition?.code]).toEqual(['succeeded', expected])
      await consult({ disposition: { code: 'TRANSFER' } })
      expect([await page.offlinePush(), atServer()?.disposition?.code]).toEqual(['succeeded', 'TRANSFER'])
    })

    it.each<[string, Partial<EncounterTransaction>, Partial<EncounterTransaction>]>([
      ['the first one', {}, {}],
      ['with a new note', { disposition: { code: 'HOME' } }, { observations: [anObservation('Note', 'Worse')] }],
      [
        'over one with a note',
        { disposition: { code: 'HOME', additionalObs: [dispositionNote('Back on Monday')] } },
        { disposition: { code: 'ADMIT', additionalObs: [dispositionNote('Ward 7')] } },
      ],
    ])(
      'sends the disposition of a post that never arrived, although its test has been ordered elsewhere since: %s',
      async (_, before, more) => {
        await consult({ observations: [anObservation('Note', 'Cough')], ...before })
        await page.offlinePush()
        const orders = [test('Haemoglobin')]
        await consult({ orders, disposition: { code: 'ADMIT' }, ...more })
        server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
        await page.offlinePush()
        const doctor = server.hospital.accounts.find(({ username }) => username === 'doctor')
        const elsewhere = anEncounter({ encounterUuid: 'first', patientUuid: known(), orders })
        if (doctor) server.hospital.saveEncounter(elsewhere, doctor)
        expect([await page.offlinePush(), atServer()?.disposition?.code]).toEqual(['succeeded', 'ADMIT'])
        expect(standing(atServer()).tests).toEqual(['Haemoglobin'])
      },
    )

    it('sends a diagnosis that was deleted earlier and entered again, when that post never arrived', async () => {
      await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
      await page.offlinePush()
      const made = atServer()?.zanvikDiagnoses?.map(each => ({ ...each, voided: true, diagnosisDateTime: null }))
      await consult({ zanvikDiagnoses: made })
      await page.offlinePush()
      expect(diagnosesAtServer()).toEqual([])
      await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      await page.offlinePush()
      expect([await page.offlinePush(), diagnosesAtServer()]).toEqual(['succeeded', ['Tired PRESUMED']])
    })

    it.each<[string, (order: TestOrderRecord) => TestOrderRecord]>([
      ['ordered', order => order],
      ['withdrawn', withdrawalOf],
    ])('sends the disposition that was refused with a test which a colleague had %s as well', async (_, change) => {
      const order = test('Haemoglobin')
      await consult({ orders: change(order) === order ? [] : [order], disposition: { code: 'ADMIT' } })
      await page.offlinePush()
      await consult({ orders: [change(order)], disposition: { code: 'HOME' } })
      const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const previousOrderUuid = atServer()?.orders?.[0]?.uuid
      const hers = { encounterUuid: 'first', patientUuid: known(), orders: [{ ...change(order), previousOrderUuid }] }
      if (nurse) server.hospital.saveEncounter(anEncounter(hers), nurse)
      await page.offlinePush()
      expect([await page.offlinePush(), atServer()?.disposition?.code]).toEqual(['succeeded', 'HOME'])
    })

    it.each<[string, Partial<EncounterTransaction>]>([
      ['ordered the same test', { orders: [test('Haemoglobin')] }],
      ['made the same diagnosis', { zanvikDiagnoses: [diagnosis('Tired')] }],
    ])('sends a disposition that never arrived also when a colleague has %s meanwhile', async (_, same) => {
      await consult({ observations: [anObservation('Note', 'Cough')] })
      await page.offlinePush()
      await consult({ disposition: { code: 'ADMIT' }, ...same })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      await page.offlinePush()
      const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const hers = anEncounter({ encounterUuid: 'first', patientUuid: known(), ...same })
      if (nurse) server.hospital.saveEncounter(hers, nurse)
      expect([await page.offlinePush(), atServer()?.disposition?.code]).toEqual(['succeeded', 'ADMIT'])
    })

    it('leaves one value of two corrections, though its only new value went into a set that others had replaced', async () => {
      const fee = anObservation('Registration Fee', 10, { uuid: 'fee' })
      const pulse = anObservation('Pulse', 70, { uuid: 'pulse' })
      const weight = anObservation('Weight', 60, { uuid: 'weight' })
      const empty = anObservation('Registration', null, { uuid: 'set' })
      const set = (...groupMembers: (typeof fee)[]) => ({ ...empty, groupMembers })
      await consult({ observations: [set(fee), pulse], newObservations: ['set', 'fee', 'pulse'] })
      await page.offlinePush()
      const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const observationDateTime = '2026-12-26T10:05:00Z'
      const corrected = { ...set({ ...fee, value: 15, observationDateTime }), observationDateTime }
      const hers = anEncounter({ encounterUuid: 'first', patientUuid: known(), observations: [corrected] })
      if (nurse) server.hospital.saveEncounter(hers, nurse)
      const again = (value: number, time: string) => ({ ...pulse, value, observationDateTime: `2026-12-26T${time}Z` })
      await consult({ observations: [set(fee, weight), again(80, '10:10:00')], newObservations: ['weight'] })
      cutOnce(ENCOUNTERS)
      await page.offlinePush()
      await consult({ observations: [again(90, '10:20:00')], newObservations: [] })
      expect(await page.offlinePush()).toBe('succeeded')
      const values = everyObservation(withoutVoided(atServer()?.observations ?? [])).map(({ value }) => value)
      expect(values.filter(Boolean).sort()).toEqual([15, 60, 90])
    })

    it('lets no later event of the encounter pass the one that knows of that post', async () => {
      await consult({ zanvikDiagnoses: [diagnosis('Tired')] })
      server.faults.add({ request: ENCOUNTERS, times: 1, status: 409 })
      await page.offlinePush()
      server.faults.add({ request: ENCOUNTERS, times: 1, status: 500, afterStoring: true })
      saveDuringPost(() => consult({ zanvikDiagnoses: [diagnosis('Tired', 'CONFIRMED')] }))
      expect(await page.offlinePush()).toBe('failed')
      expect(await page.offlinePush()).toBe('succeeded')
      expect(atServer()?.zanvikDiagnoses).toMatchObject([{ certainty: 'CONFIRMED' }])
    })

    it.each([
      ['cut', { cut: true }],
      ['a failure', { status: 500 }],
    ])('sends a new patient who is there already as an edit, with what was changed since: %s', async (_, fault) => {
      const patient = aPatient({ givenName: 'Bimala' })
      await register(patient)
      server.faults.add({ request: PROFILES, times: 1, afterStoring: true, ...fault })
      await page.offlinePush()
      await register({ ...patient, person: { ...patient.person, names: [{ givenName: 'Bimla' }] } }, ['givenName'])
      for (const [request, status, result] of [
        [PROFILES, 401, 'loggedOut'],
        [PROFILES + patient.uuid, 500, 'failed'],
      ] as const) {
        server.faults.add({ request, status, times: 1 })
        expect(await page.offlinePush()).toBe(result)
      }
      const { messages } = page.messagingService
      expect(await page.offlinePush()).toBe('succeeded')
      expect([
        server.hospital.patients.find(patient.uuid)?.person.names?.[0]?.givenName,
        messages.error.length,
      ]).toEqual(['Bimla', 0])
      expect(sent('log').map(({ body }) => body)).not.toContainEqual(expect.objectContaining({ responseStatus: 400 }))
    })
  })

  it.each([
    { status: 200, body: { message: 'Welcome' } },
    { status: 200, body: '' },
    { status: 200, body: '<html>Log in to use this network</html>' },
    { status: 401 },
    { status: 403 },
    { status: 500 },
    { cut: true },
    { status: 403, lasts: true },
    { status: 500, lasts: true },
  ])(
    'loses nothing of a post that never arrived when the question for it is answered with %j',
    async ({ lasts, ...trouble }: { lasts?: boolean }) => {
      const patient = aPatient({ givenName: 'Bimala' })
      await consult({ observations: [anObservation('Note', 'Cough')] })
      await page.offlinePush()
      await register(patient)
      await consult({ patientUuid: patient.uuid }, 'second')
      await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Fever')] })
      server.faults.add({ request: PROFILES, times: 1, status: 500 })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      await page.offlinePush()
      server.faults.add({ request: 'GET */patient/*', times: 1, ...trouble })
      server.faults.add({ request: 'GET */obs/*', ...(!lasts && { times: 1 }), ...trouble })
      for (const _ of [1, 2, 3]) await page.offlinePush()
      expect([server.hospital.patients.find(patient.uuid), atServer('second')]).toEqual([
        expect.anything(),
        expect.anything(),
      ])
      expect([standing(atServer()), await waiting()]).toMatchObject([
        { drugs: [0], observations: ['Cough', 'Fever'] },
        [0, 0],
      ])
    },
  )

  it('keeps a new patient whom the server calls "already there" without having it, and asks no more at the first post', async () => {
    const patient = aPatient()
    await register(patient)
    server.faults.add({ request: `POST ${base}`, ...alreadyThere })
    const asked = () => server.journal.requests.filter(({ path }) => path.endsWith(`/patient/${patient.uuid}`))
    for (const questions of [0, 1]) {
      expect(await page.offlinePush()).toBe('failed')
      expect([asked().length, await waiting()]).toEqual([questions, [0, 1]])
    }
  })

  it('leaves what others have changed of a new patient since her first post, whose answer was lost', async () => {
    const patient = aPatient({ givenName: 'Bimla' })
    await register(patient)
    // Her name was corrected before she was sent.
    await device.store.createPatient({ patient, edited: ['givenName'] })
    cutOnce(PROFILES)
    await page.offlinePush()
    const { patients } = server.hospital
    const { person, ...stored } = patients.find(patient.uuid) ?? patient
    const names = person.names?.map(name => ({ ...name, givenName: 'Bimala' }))
    server.hospital.changePatient({ ...stored, person: { ...person, names } })
    expect(await page.offlinePush()).toBe('succeeded')
    expect(patients.find(patient.uuid)?.person.names?.[0]?.givenName).toBe('Bimala')
  })

  it('takes back a number of a new patient that was cleared when the answer to her first post was lost', async () => {
    const patient = aPatient({ nationalId: '44-1208' })
    const identifiers = patient.identifiers?.map(({ uuid: _, ...unnamed }) => unnamed) ?? []
    await register({ ...patient, identifiers })
    cutOnce(PROFILES)
    await page.offlinePush()
    const cleared = identifiers.map(each => ({ ...each, voided: !each.preferred }))
    const edited = [identifierTypes.nationalId.uuid]
    await device.store.createPatient({ patient: { ...patient, identifiers: cleared }, edited })
    expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
    const numbers = server.hospital.patients.find(patient.uuid)?.identifiers
    expect(numbers?.filter(({ voided }) => !voided)).toMatchObject([{ preferred: true }])
  })

  it('leaves everything once at the server when the browser sends a post twice', async () => {
    const patient = aPatient()
    const saves = [
      () => register(patient),
      () => consult({ zanvikDiagnoses: [diagnosis('Tired')] }),
      () => consult({ zanvikDiagnoses: [{ ...diagnosis('Tired'), comments: 'Since Monday' }] }),
      () => consult({ drugOrders: [drug(0)] }),
    ]
    for (const save of saves) {
      await save()
      nextPost = pass => pass().then(pass)
      await page.offlinePush()
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
    }
    expect([diagnosesAtServer(), standing(atServer()).drugs]).toEqual([['Tired PRESUMED'], [0]])
  })

  describe('an answer that the store refuses', () => {
    it('still gives the orders their identifiers, so that the next save of the encounter arrives', async () => {
      await consult({ drugOrders: [drug(0)] })
      nextPost = async pass => Response.json({ ...(await (await pass()).json()), encounterType: null })
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      await consult({ drugOrders: [drug(1)] })
      expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0, 1]])
    })

    it('counts as none when it is not the encounter, and holds up no other', async () => {
      await consult({ drugOrders: [drug(0)] })
      await consult({}, 'second')
      nextPost = async () => new Response('<h1>Log in to use this network</h1>')
      expect([await page.offlinePush(), atServer('second') !== undefined]).toEqual(['failed', true])
      expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0]])
    })
  })

  it.each(['<html><h1>Down for maintenance</h1></html>', '', { patient: { uuid: 'somebody else' } }])(
    'keeps a patient and an error log whose posts are answered with %j',
    async body => {
      const patient = aPatient()
      await register(patient)
      const takeBack = server.faults.add({ request: PROFILES, status: 200, body })
      server.faults.add({ request: 'POST /log/', times: 1, status: 200, body: '<!doctype html>' })
      expect([await page.offlinePush(), await waiting()]).toEqual(['failed', [0, 2]])
      takeBack()
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      expect(server.hospital.patients.find(patient.uuid)).toBeDefined()
    },
  )

  it('goes on without a record whose post is never answered, from the second run in which the server answers', async () => {
    const patient = aPatient()
    await register(patient)
    await consult({})
    const findServer = device.loseServer()
    for (const _ of [1, 2]) expect(await page.offlinePush()).toBe('offline')
    expect(await device.store.getAllLogs()).toEqual([])
    findServer()

    const takeBack = server.faults.add({ request: PROFILES, cut: true })
    expect([await page.offlinePush(), atServer()]).toEqual(['failed', undefined])
    expect(await device.store.getAllLogs()).toMatchObject([{ requestPayload: { patientUuid: patient.uuid } }])
    expect([await page.offlinePush(), atServer() !== undefined]).toEqual(['failed', true])
    takeBack()
    expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
    expect(server.hospital.patients.find(patient.uuid)).toBeDefined()
  })

  it('lets no error log whose post is never answered hold up a record', async () => {
    for (const url of ['/concept', '/form']) await page.loggingService.logSyncError(url, 500, 'Broken')
    await consult({})
    const takeBack = server.faults.add({ request: 'POST */log/', cut: true })
    expect([await page.offlinePush(), atServer() !== undefined]).toEqual(['succeeded', true])
    takeBack()
    expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
  })

  describe('a refused event', () => {
    it.each([
      { status: 409, runs: 1, goesOn: true, left: [0, 1] },
      { status: 500, runs: 1, goesOn: true, left: [0, 1] },
      { status: 401, runs: 1, goesOn: false, left: [2, 0], result: 'loggedOut' },
      { status: 404, runs: 1, goesOn: false, left: [3, 0] },
      { status: 403, runs: 2, goesOn: true, left: [1, 0] },
    ])(
      'with $status in $runs run(s): the others are sent: $goesOn',
      async ({ status, runs, goesOn, left, result = 'failed' }) => {
        await consult({})
        await consult({}, 'second')
        server.faults.add({ request: ENCOUNTERS, times: runs, status })
        for (let run = 0; run < runs; run++) expect(await page.offlinePush()).toBe(result)
        expect([atServer() !== undefined, atServer('second') !== undefined]).toEqual([false, goesOn])
        expect(await waiting()).toEqual(left)

        server.journal.clear()
        expect(await page.offlinePush()).toBe('succeeded')
        expect(server.journal.sentTo('zanvikencounter')[0]?.body).toMatchObject({ encounterUuid: 'first' })
        expect(await waiting()).toEqual([0, 0])
      },
    )

    it('is named in the error log when the app itself fails over its record, and holds up no other', async () => {
      await consult({})
      await device.store.insertEncounterData(
        anEncounter({ patientUuid: known(), encounterUuid: 'first', orders: [{} as TestOrderRecord, null as never] }),
      )
      await consult({}, 'second')
      expect([await page.offlinePush(), atServer('second') !== undefined]).toEqual(['failed', true])
      expect([await waiting(), JSON.stringify(sent('log')[0]?.body)]).toEqual([
        [0, 1],
        expect.stringContaining('first'),
      ])
    })

    it('holds up what the next user saves for one run only, however many that user has no right to send', async () => {
      for (const encounterUuid of ['first', 'second', 'third']) await consult({}, encounterUuid)
      server.faults.add({ request: ENCOUNTERS, status: 403 })
      await register(aPatient({ uuid: 'new' }))
      expect([await page.offlinePush(), sent('patientprofile').length]).toEqual(['failed', 0])
      expect([await page.offlinePush(), sent('patientprofile').length]).toEqual(['failed', 1])
      await page.offlinePush()
      expect(await page.eventQueue.getRefused()).toHaveLength(3)
    })

    it.each([
      { event: 'registration', isNew: true, met: ['second'], left: [1, 1] },
      { event: 'edit', isNew: false, met: ['first', 'second'], left: [0, 1] },
    ])(
      'is all that is told of when it is a $event, and the encounters follow as soon as the server has the patient',
      async ({ isNew, met, left }) => {
        const { messagingService } = page
        const patient = aPatient(isNew ? {} : { uuid: known() })
        await register(patient, isNew ? undefined : ['givenName'])
        await consult({ patientUuid: patient.uuid, drugOrders: [drug(0)] })
        await consult({}, 'second')
        server.faults.add({ request: PROFILES, times: 2, status: 409, body: { error: { message: 'Number is taken' } } })
        for (const _ of [1, 2]) {
          expect([await page.offlinePush(), await waiting()]).toEqual(['failed', left])
          const told = messagingService.messages.error.map(({ value }) => value)
          expect(told).toEqual([expect.stringMatching(/^Asha Karki ZAN\d+: Number is taken$/)])
          expect(sent('zanvikencounter').map(({ body }) => (body as EncounterTransaction).encounterUuid)).toEqual(met)
        }
        expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0]])
      },
    )

    it('is given up when it is the edit of a patient whom the server has joined to another; the error log keeps it', async () => {
      const { patients } = server.hospital
      const [joined, heir] = [0, 1].map(number => patients.find(server.hospital.population.uuidAt(number)))
      if (!joined || !heir) throw new Error('The hospital has no patients')
      const { person, ...own } = aPatient({ uuid: joined.uuid })
      await register({ ...own, person: { ...person, gender: 'O' } }, ['gender'])
      server.hospital.changePatient({ ...joined, voided: true })
      server.hospital.changePatient({
        ...heir,
        identifiers: [...(heir.identifiers ?? []), ...(joined.identifiers ?? [])],
      })
      vi.spyOn(storeOf(page), 'insertLog').mockRejectedValueOnce(new Error('The disk is full'))
      expect([await page.offlinePush(), await waiting()]).toEqual(['failed', [0, 1]])
      expect([await page.offlinePush(), sent('log').length]).toEqual(['failed', 1])
      expect(JSON.stringify(sent('log')[0]?.body)).toContain('"gender":"O"')
      expect([await page.offlinePush(), await page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
      expect(await device.store.getPostponedObjects()).toMatchObject([{ category: 'patient', uuid: joined.uuid }])
    })

    it('waits when its patient was joined to another; what belongs to an encounter that went along follows it', async () => {
      const { encounters, patients, visits, population } = server.hospital
      const [joined, heir] = [known(), population.uuidAt(1)]
      await consult({ observations: [anObservation('Note', 'Cough')] })
      await page.offlinePush()
      const visitUuid = String(atServer()?.visitUuid)
      await consult({ observations: [anObservation('Pulse', 90)], visitUuid })
      await consult({ observations: [anObservation('Pulse', 91)], drugOrders: [drug(0)] }, 'new')
      const patient = patients.find(joined) as PatientRecord
      server.hospital.changePatient({ ...patient, voided: true })
      visits.write({ ...(visits.find(visitUuid) as VisitRecord), patient: { uuid: heir } })
      encounters.write({ ...(atServer() as EncounterTransaction), patientUuid: heir })

      for (const _ of ['once', 'again']) expect([await page.offlinePush(), await waiting()]).toEqual(['failed', [0, 1]])
      expect([atServer()?.patientUuid, standing(atServer()).observations]).toEqual([heir, ['Cough', 90]])
      expect([atServer('new'), await page.eventQueue.getRefused()]).toMatchObject([
        undefined,
        [{ refusal: 'The patient has been deleted at the server, so this was not sent' }],
      ])
      expect(sent('log')[0]?.body).toMatchObject({ requestPayload: expect.objectContaining({ encounterUuid: 'new' }) })

      server.hospital.changePatient(patient)
      expect([await page.offlinePush(), standing(atServer('new')).drugs]).toEqual(['succeeded', [0]])
    })

    it('is sent once a run and told of once, and an error log that nobody takes holds up nothing', async () => {
      const { messagingService } = page
      const told = () => messagingService.messages.error.map(({ value }) => value)
      await register(aPatient({ uuid: known(), identifier: 'ZAN700700' }), [])
      await consult({})
      server.faults.add({ request: ENCOUNTERS, status: 500, body: { error: { message: 'Drug is retired' } } })
      server.faults.add({ request: 'POST /log/', status: 404 })
      for (const url of ['/concept', '/form']) await page.loggingService.logSyncError(url, 500, 'Broken')
      await page.offlinePush()
      expect(told()).toContain('Asha Karki ZAN700700: Drug is retired')
      messagingService.clearAll()
      server.journal.clear()
      await page.offlinePush()
      expect(told().join()).not.toContain('Drug is retired')
      expect([sent('zanvikencounter').length, sent('log').length]).toEqual([1, 1])
      expect(await waiting()).toEqual([3, 1])
    })

    it('keeps what the server has said of it last, in short', async () => {
      await consult({})
      const message = `Dose is too high ${'for a child '.repeat(100)}`
      const short = `${message.slice(0, 300)}…`
      const answers: readonly [status: number, body: string | object, refusal: string][] = [
        [500, { error: { message: 'APIException: Drug is retired' } }, 'Drug is retired'],
        [502, '<html>A gateway says: back soon</html>', 'Drug is retired'],
        [400, { error: { message } }, short],
        [500, '<html>Out of memory</html>', short],
      ]
      for (const [status, body, refusal] of answers) {
        const mend = server.faults.add({ request: ENCOUNTERS, status, body })
        await page.offlinePush()
        mend()
        expect((await page.eventQueue.getRefused()).map(item => item.refusal)).toEqual([refusal])
      }
    })

    it('is logged with what was sent, unless it is an error log; one of those that stops the run makes it no success', async () => {
      await consult({})
      server.faults.add({ request: ENCOUNTERS, times: 1, status: 409, body: 'Conflict' })
      server.faults.add({ request: 'POST /log/', times: 1, status: 500 })
      await page.offlinePush()
      expect(await device.store.getAllLogs()).toMatchObject([
        {
          failedRequestUrl: page.constants.zanvikEncounterUrl,
          responseStatus: 409,
          stackTrace: 'Conflict',
          requestPayload: { encounterUuid: 'first' },
        },
      ])
      await consult({}, 'second')
      server.faults.add({ request: 'POST /log/', times: 1, status: 401 })
      expect([await page.offlinePush(), atServer('second')]).toEqual(['loggedOut', undefined])
    })
  })

  it('keeps and sends what is saved while a post is on its way, and has one post open at a time', async () => {
    await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Cough')] })
    let another: Promise<unknown> | undefined
    saveDuringPost(async () => {
      device.time = new Date(device.time.getTime() + 60_000)
      another = device.openPage().offlinePush()
      await consult({ drugOrders: [drug(1)] })
      expect(sent('zanvikencounter')).toHaveLength(1)
    })
    expect([await page.offlinePush(), await another]).toEqual(['succeeded', 'succeeded'])
    expect(standing(atServer())).toEqual({ tests: [], drugs: [0, 1], observations: ['Cough'] })
    expect([sent('zanvikencounter').length, await waiting()]).toEqual([2, [0, 0]])
  })

  it('asks ahead what the next patient takes by then, and anew after a post of her drugs', async () => {
    const encounterDateTime = DateUtil.subtractDays(DateUtil.now(), 1)
    const patientUuid = server.hospital.population.uuidAt(1)
    const refill = { ...drug(0), follows: 'given', scheduledDate: DateUtil.addDays(encounterDateTime, 5) }
    await consult({ encounterDateTime, drugOrders: [drug(0)] })
    await consult({ encounterDateTime, patientUuid, drugOrders: [{ ...drug(0), localUuid: 'given' }] }, 'second')
    await consult({ encounterDateTime, patientUuid, drugOrders: [refill] }, 'third')
    const asked = () => server.journal.requests.filter(({ query }) => query.patientUuid?.includes(patientUuid)).length
    nextPost = async pass => {
      await vi.waitFor(() => expect(asked()).toBe(1))
      return pass()
    }
    expect([await page.offlinePush(), asked()]).toEqual(['succeeded', 2])
    expect(standing(atServer('third')).drugs).toEqual([0])
  })

  it('gives a corrected dose once, though another drug is saved while it is on its way', async () => {
    const encounterDateTime = DateUtil.subtractSeconds(DateUtil.now(), 120)
    device.time = encounterDateTime
    await consult({ encounterDateTime, drugOrders: [drug(0)] })
    cutOnce(ENCOUNTERS)
    await page.offlinePush()
    await consult({ encounterDateTime, drugOrders: [drug(0, 7)] })
    saveDuringPost(async () => {
      device.time = DateUtil.addSeconds(encounterDateTime, 60)
      await consult({ encounterDateTime, drugOrders: [drug(1)] })
    })
    expect(await page.offlinePush()).toBe('succeeded')
    expect(atServer()?.drugOrders?.map(({ action }) => action)).toEqual(['NEW', 'REVISE', 'NEW'])
  })

  it('sends a drug that is given again while its stop is on its way, which had followed the first order at once', async () => {
    const encounterDateTime = DateUtil.now()
    await consult({ encounterDateTime, drugOrders: [drug(0)] })
    await page.offlinePush()
    const [given = {}] = (await device.store.getEncounterByEncounterUuid('first'))?.encounter.drugOrders ?? []
    const times = { dateActivated: encounterDateTime, scheduledDate: encounterDateTime, dateStopped: encounterDateTime }
    await consult({ encounterDateTime, drugOrders: [stopOf(given, times)] })
    saveDuringPost(async () => {
      device.time = DateUtil.addSeconds(encounterDateTime, 60)
      await consult({ encounterDateTime, drugOrders: [drug(0, 7)] })
    })
    expect(await page.offlinePush()).toBe('succeeded')
    expect(atServer()?.drugOrders?.map(({ action }) => action)).toEqual(['NEW', 'DISCONTINUE', 'NEW'])
  })

  it('sends the encounter of a new patient whose edit was saved while she was on her way', async () => {
    const patient = aPatient({ uuid: 'asha' })
    await register(patient)
    await consult({ patientUuid: patient.uuid, drugOrders: [drug(0)] })
    nextPost = async pass => {
      // The server is asked for her ahead, and doesn't know her yet.
      await new Promise(done => setTimeout(done, 100))
      expect(server.journal.requests.filter(({ path }) => path.endsWith('/active'))).toEqual([])
      const answer = await pass()
      await register(patient, ['gender'])
      return answer
    }
    expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0]])
  })

  it.each([
    ['the type that the server knows', 'Emergency', 'ward', 'Emergency'],
    ['the usual type of its location', 'Field trip', 'ward', 'IPD'],
    ['the first type that there is', 'Field trip', 'tent', 'OPD'],
  ])('gives the visit of an encounter %s', async (_, visitType, locationUuid, expected) => {
    const visitTypes = Object.fromEntries(registry.visitTypes.map(({ name, uuid }) => [name, uuid]))
    const results = [{ entity: { uuid: 'ward' }, mappings: [{ name: 'IPD' }] }]
    await device.store.insertReferenceData('RegistrationConcepts', { visitTypes }, null)
    await device.store.insertReferenceData('LoginLocationToVisitTypeMapping', { results }, null)
    await consult({ visitType, locationUuid, drugOrders: [drug(0)] })
    expect(await page.offlinePush()).toBe('succeeded')
    expect([atServer()?.visitType, standing(atServer()).drugs]).toEqual([expected, [0]])

    const visitUuid = String(atServer()?.visitUuid)
    await consult({ visitType: 'Retired', visitUuid, observations: [anObservation('Note', 'Cough')] }, 'second')
    expect(await page.offlinePush()).toBe('succeeded')
    expect(sent('zanvikencounter').at(-1)?.body).toMatchObject({ visitType: 'Retired', visitUuid })
  })

  it.each([false, true])(
    'sends the drugs of an encounter in which the server refuses a finding; one clashes: %s',
    async isClashing => {
      const pulse = anObservation('Pulse', 9000, { concept: { uuid: conceptUuid('Pulse'), name: 'Pulse' } })
      const [orders, zanvikDiagnoses] = [[test('Haemoglobin')], [diagnosis('Tired')]]
      const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
      const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(2)] })
      if (colleague && isClashing) server.hospital.saveEncounter(hers, colleague)
      const drugOrders = isClashing ? [drug(2), drug(0), drug(1)] : [drug(0), drug(1)]
      await consult({ drugOrders, observations: [pulse], orders, zanvikDiagnoses, disposition: { code: 'ADMIT' } })
      for (const _ of ['refused', 'again'])
        expect([await page.offlinePush(), standing(atServer())]).toEqual([
          'failed',
          { tests: [], drugs: [0, 1], observations: [] },
        ])
      await consult({ observations: [{ ...pulse, value: 90 }] })
      const left = isClashing ? 1 : 0
      expect([await page.offlinePush(), await waiting()]).toEqual([left ? 'failed' : 'succeeded', [0, left]])
      expect(standing(atServer())).toEqual({ tests: ['Haemoglobin'], drugs: [0, 1], observations: [90] })
      expect([diagnosesAtServer(), atServer()?.disposition?.code]).toEqual([['Tired PRESUMED'], 'ADMIT'])
    },
  )

  it('sends what was recorded before the hospital renamed its type of encounters', async () => {
    await device.setUp()
    await consult({ encounterType: 'Visite', drugOrders: [drug(0)] })
    expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
    expect([atServer()?.encounterType, standing(atServer()).drugs]).toEqual(['Consultation', [0]])
  })

  it('reads and changes records in the database of their event, while another is the current one', async () => {
    await consult({ drugOrders: [drug(0)] })
    await page.loggingService.logSyncError('/somewhere', 500, 'Broken')
    const store = storeOf(page)
    store.init(await store.initSchema('Ward_db'))
    expect(await page.offlinePush()).toBe('succeeded')
    expect(await store.getEncounterByEncounterUuid('first')).toBeFalsy()
    store.init(DATABASE)
    expect((await store.getEncounterByEncounterUuid('first'))?.encounter.drugOrders).toMatchObject([
      { uuid: expect.any(String) },
    ])
    expect([sent('log').length, await store.getAllLogs()]).toEqual([1, []])
  })

  it('sends what does not clash with an order of a colleague that is stored there, too', async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
    const saved = colleague && server.hospital.saveEncounter(hers, colleague)
    if (saved) await device.store.insertEncounterData(saved)
    await consult({ drugOrders: [drug(0), drug(1)] })
    const store = storeOf(page)
    store.init(await store.initSchema('Ward_db'))
    expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['failed', [1]])
    server.journal.clear()
    // The rest has been said.
    expect([await page.offlinePush(), sent('zanvikencounter').length]).toEqual(['failed', 0])
    expect([await store.getEncountersByPatientUuid(known()), store.getCurrentDbName()]).toEqual([[], 'Ward_db'])
  })

  it('moves a refill out of the way of the order before it, also beside a refused drug', async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const encounterDateTime = DateUtil.now()
    const from = (days: number) => ({ scheduledDate: DateUtil.addDays(encounterDateTime, days) })
    await consult({ encounterDateTime, drugOrders: [drug(1), { ...drug(1), ...from(5) }] })
    await page.offlinePush()
    const [given, refill] = (atServer()?.drugOrders ?? []).map(({ uuid: previousOrderUuid }) => previousOrderUuid)
    const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
    if (colleague) server.hospital.saveEncounter(hers, colleague)
    device.time = DateUtil.addSeconds(encounterDateTime, 60)
    const revised = (order: DrugOrderRecord) => ({ ...drug(1), action: 'REVISE' as const, ...order })
    const later = revised({ previousOrderUuid: refill, ...from(8), localUuid: 'refill', follows: 'longer' })
    const longer = revised({ previousOrderUuid: given, duration: 7, localUuid: 'longer' })
    await consult({ encounterDateTime, drugOrders: [drug(0), later, longer] })
    expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['failed', [1, 1, 1, 1]])
  })

  it("sends a drug until a colleague's order of it begins, which lies on its last day", async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const scheduledDate = DateUtil.addSeconds(DateUtil.addDays(DateUtil.now(), 5), -3600)
    const hers = anEncounter({
      encounterUuid: 'hers',
      patientUuid: known(),
      drugOrders: [{ ...drug(0), scheduledDate }],
    })
    const saved = colleague && server.hospital.saveEncounter(hers, colleague)
    if (saved) await device.store.insertEncounterData(saved)
    await consult({ encounterDateTime: DateUtil.now(), drugOrders: [drug(0)] })
    expect([await page.offlinePush(), standing(atServer()).drugs]).toEqual(['succeeded', [0]])
  })

  it('learns what a colleague corrects in an encounter that waits for its refused drug', async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    if (!colleague) throw new Error('The hospital has no nurse')
    const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
    server.hospital.saveEncounter(hers, colleague)
    await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Cough')] })
    await page.offlinePush()
    const stored = atServer() as EncounterTransaction
    const observations = stored.observations?.map(each => ({ ...each, value: 'Cough for a week' }))
    server.hospital.saveEncounter({ ...stored, drugOrders: [], observations }, colleague)
    expect(await page.offlinePush()).toBe('failed')
    const onDevice = (await device.store.getEncounterByEncounterUuid('first'))?.encounter
    expect([standing(onDevice).observations, standing(atServer()).observations]).toEqual([
      ['Cough for a week'],
      ['Cough for a week'],
    ])
  })

  it('sends specimens beside a refused drug', async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
    if (colleague) server.hospital.saveEncounter(hers, colleague)
    const extensions = { mdrtbSpecimen: [{ identifier: 'sputum 1' }] }
    await consult({ drugOrders: [drug(0)], extensions })
    expect([await page.offlinePush(), atServer()?.extensions]).toEqual(['failed', extensions])
  })

  it('sends what is saved while the rest of an encounter with a refused drug is on its way', async () => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
    if (colleague) server.hospital.saveEncounter(hers, colleague)
    await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Cough')] })
    nextPost = async pass => {
      const refusal = await pass()
      saveDuringPost(() => consult({ observations: [anObservation('Note', 'Fever')] }))
      return refusal
    }
    for (const _ of ['refused', 'again']) expect(await page.offlinePush()).toBe('failed')
    expect(standing(atServer()).observations).toEqual(['Cough', 'Fever'])
  })

  it.each([
    ['the answer to a drug that was sent alone was lost', { cut: true, skip: 2, times: 1 }],
    ['the server has failed twice after storing it', { status: 500, skip: 0, times: 2 }],
    ['a later post has not arrived', { status: 500, afterStoring: false, skip: 0, times: 2, isLater: true }],
  ])('leaves one set at the server when two people correct it after %s', async (_, { skip, times, ...trouble }) => {
    const colleague = server.hospital.accounts.find(({ username }) => username === 'nurse')
    if (!colleague) throw new Error('The hospital has no nurse')
    const entered = (name: string, value: number | null) => anObservation(name, value, { concept: test(name).concept })
    const [set, fee, weight] = [
      entered('Registration Visit', null),
      entered('Registration Fee', 10),
      entered('Weight', 50),
    ]
    if (skip) {
      const hers = anEncounter({ encounterUuid: 'hers', patientUuid: known(), drugOrders: [drug(0)] })
      server.hospital.saveEncounter(hers, colleague)
    }
    const encounterDateTime = '2026-12-26T09:00:00.000Z'
    const observations = [{ ...set, groupMembers: [fee, weight] }]
    await consult({ encounterDateTime, drugOrders: [drug(1), drug(0)], observations })
    if ('isLater' in trouble) {
      await page.offlinePush()
      await consult({ encounterDateTime, observations: [entered('Pulse', 72)] })
    }
    const fail = () => server.faults.add({ request: ENCOUNTERS, times, afterStoring: true, ...trouble })
    const passing = (posts: number) => {
      if (!posts) return void fail()
      nextPost = async pass => {
        const answer = await pass()
        passing(posts - 1)
        return answer
      }
    }
    passing(skip)
    expect(await page.offlinePush()).not.toBe('succeeded')
    const stored = atServer() as EncounterTransaction
    const observationDateTime = '2026-12-26T11:00:00.000+0000'
    const corrected = withoutVoided(stored.observations ?? []).map(each => ({
      ...each,
      observationDateTime,
      groupMembers: each.groupMembers
        ?.filter(({ value }) => value === 10)
        .map(member => ({ ...member, observationDateTime, value: 15 })),
    }))
    server.hospital.saveEncounter({ ...stored, drugOrders: [], observations: corrected }, colleague)
    await consult({ encounterDateTime, observations: [{ ...set, groupMembers: [{ ...weight, value: 60 }] }] })
    for (const _ of ['passed over', 'said again']) await page.offlinePush()
    const sets = withoutVoided(atServer()?.observations ?? []).filter(
      ({ concept }) => concept.uuid === set.concept.uuid,
    )
    expect(sets.map(each => each.groupMembers?.map(({ value }) => value).sort())).toEqual([[15, 60]])
  })

  describe('a server that drops a value, and answers otherwise each time,', () => {
    beforeEach(() => {
      const save = server.hospital.saveEncounter.bind(server.hospital)
      let answers = 0
      vi.spyOn(server.hospital, 'saveEncounter').mockImplementation((encounter, user) => {
        const observations = encounter.observations?.filter(({ value }) => value !== 'Cough')
        return { ...anEncounter(), ...save({ ...encounter, observations }, user), answers: ++answers }
      })
    })

    it('is told of that value once more, and then left at that', async () => {
      await consult({ observations: [anObservation('Note', 'Cough'), anObservation('Note', 'Fever')] })
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      expect([sent('zanvikencounter').length, standing(atServer()).observations]).toEqual([2, ['Fever']])
    })

    it('keeps one order of a test that is saved before that, and whose post the browser sends twice', async () => {
      await consult({ observations: [anObservation('Note', 'Cough')] })
      await consult({}, 'second')
      nextPost = pass => {
        nextPost = async next => {
          await consult({ orders: [test('Urea')] })
          nextPost = again => again().then(again)
          return next()
        }
        return pass()
      }
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      expect(standing(atServer()).tests).toEqual(['Urea'])
    })

    it('gets nothing else twice after a lost answer', async () => {
      await consult({ observations: [anObservation('Note', 'Rest')] })
      await page.offlinePush()
      const observations = [anObservation('Note', 'Cough'), anObservation('Note', 'Fever')]
      await consult({ observations, drugOrders: [drug(0)], zanvikDiagnoses: [diagnosis('Tired')] })
      cutOnce(ENCOUNTERS)
      await page.offlinePush()
      changeDiagnosesAtServer({ certainty: 'CONFIRMED' })
      expect([await page.offlinePush(), await waiting()]).toEqual(['succeeded', [0, 0]])
      expect([diagnosesAtServer(), standing(atServer()).drugs]).toEqual([['Tired CONFIRMED'], [0]])
    })
  })

  it.each([
    ['store', () => vi.spyOn(storeOf(page), 'insertEncounterData').mockRejectedValue(noRoomLeft())],
    [
      'queue',
      () =>
        vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
          throw Object.assign(new Error('Full'), { name: 'QuotaExceededError' })
        }),
    ],
  ])('tells that there is no room left in the %s, and sends the record once', async (_, fill) => {
    await consult({ orders: [test('Haemoglobin')] })
    const full = fill()
    expect(await page.offlinePush()).toBe('full')
    full.mockRestore()
    expect([await page.offlinePush(), standing(atServer()).tests]).toEqual(['succeeded', ['Haemoglobin']])
  })

  it('drops an event for want of its record only when the database of the event is there', async () => {
    await page.eventQueue.addToEventQueue({ type: 'Error', uuid: 'gone', dbName: DATABASE })
    await page.eventQueue.addToEventQueue({ url: base, patientUuid: 'gone', dbName: DATABASE })
    await page.eventQueue.addToEventQueue({ type: 'encounter', encounterUuid: 'gone', dbName: 'Ward_db' })
    await consult({})
    expect(await page.offlinePush()).toBe('failed')
    expect([atServer() !== undefined, sent('log'), await waiting()]).toEqual([true, [], [1, 0]])
  })
})

it("finds the database of a tablet's event by the key that the shell gave", async () => {
  server = createServer({ patients: 3 })
  const shell = withOwnKeys(nativeObjects(await memoryDatabases()))
  device = await aDevice({ platform: 'android', server, services: [asValues(shell)] })
  await device.logIn('doctor')
  page = device.openPage()
  const store = storeOf(page)
  const dbName = await store.initSchema(DATABASE)
  await store.insertEncounterData(anEncounter({ encounterUuid: 'first', patientUuid: known() }), dbName)
  await page.eventQueue.addToEventQueue({ type: 'encounter', encounterUuid: 'first', dbName })
  store.init(await store.initSchema('Ward_db'))
  expect([await page.offlinePush(), server.hospital.encounters.find('first')]).toEqual(['succeeded', expect.anything()])
})
