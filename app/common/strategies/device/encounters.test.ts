import { beforeEach, describe, expect, it, vi } from 'vitest'
import { aDevice, DATABASE, type DevicePage, platforms, type TestDevice } from '../../../../tests/device/testDevice'
import { replacementOf, stopOf } from '../../domain/merge/drugs/drugOrderChanges'
import { drugOrdersOf } from '../../domain/orders/drugs/savedOrders'
import { SAVES } from '../../offline/saves'
import { storeOf } from '../../offline/store/storeOf'
import type { EncounterDraft, EncounterTransaction } from '../../records/encounter'
import { anEncounter, anObservation, aVisit, people } from '../../records/testRecords'
import { ifUnlocked } from '../../util/calls/locks'

const patientUuid = people.meena.uuid
const nurse = { uuid: 'nurse', name: 'Nurse Tamang' }
/** What a screen hands in: nothing but what was entered. */
const draft = (changes: object = {}): EncounterDraft => ({
  patientUuid,
  zanvikDiagnoses: [],
  orders: [],
  drugOrders: [],
  extensions: {},
  ...changes,
})
const entered = (name: string, value: unknown, changes = {}) => ({
  ...anObservation(name, value),
  uuid: undefined,
  groupMembers: undefined,
  ...changes,
})

const NOW = new Date(2026, 11, 26, 10)

describe.each(platforms)('encounters on %s', platform => {
  let device: TestDevice
  let services: DevicePage
  let store: TestDevice['store']
  const storedAs = async (uuid: unknown) =>
    (await store.getEncounterByEncounterUuid(String(uuid)))?.encounter as EncounterTransaction

  beforeEach(async () => {
    device = await aDevice({ platform, time: NOW })
    services = device.openPage()
    store = storeOf(services)
    services.session.currentProvider = nurse
    await store.insertReferenceData('DefaultEncounterType', 'Consultation', null)
    await store.insertReferenceData('encounterSessionDuration', '60', null)
  })

  it('are completed in place, stored and queued', async () => {
    const pulse = entered('Pulse', 72, {
      isObservation: true,
      concept: { uuid: 'c1', name: 'Pulse', datatype: 'Numeric', answers: [] },
    })
    const encounter = draft({
      encounterTypeUuid: 't1',
      observations: [entered('Vitals', null, { groupMembers: [pulse] })],
    })
    const { data } = await services.encounterService.create(encounter)
    const stored = await storedAs(encounter.encounterUuid)
    expect(data).toEqual(stored)
    expect(stored).toMatchObject({
      visitUuid: null,
      visitType: 'Field',
      encounterTypeUuid: null,
      encounterType: 'Consultation',
      providers: [nurse],
    })
    expect(stored.encounterDateTime).toBe(NOW.toISOString())
    const [vitals] = stored.observations ?? []
    expect(vitals).toMatchObject({
      encounterUuid: stored.encounterUuid,
      observationDateTime: NOW.toISOString(),
      providers: [nurse],
    })
    const [member] = vitals?.groupMembers ?? []
    expect(member?.uuid).toHaveLength(36)
    expect(member).not.toHaveProperty('encounterUuid')
    expect(member).not.toHaveProperty('isObservation')
    expect(member?.concept).toEqual({ uuid: 'c1', name: 'Pulse', dataType: 'Numeric' })
    expect(await services.eventQueue.isUnsent(DATABASE, stored.encounterUuid)).toBe(true)
  })

  it('keep what earlier saves recorded, and their own time', async () => {
    const first = await services.encounterService.create(
      draft({
        encounterDateTime: '2026-12-26T03:00:00.000Z',
        drugOrders: [{ drug: { uuid: 'quinine' } }],
        observations: [entered('Pulse', 72)],
      }),
    )
    const { zanvikDiagnoses: _, ...visit } = draft({
      encounterUuid: first.data.encounterUuid,
      observations: [entered('Height', 160)],
    })
    services.$zanvikCookieStore.put('app:clinical:grantProviderAccessData', nurse)
    await services.encounterService.create(visit)
    const stored = await storedAs(first.data.encounterUuid)
    expect(stored.observations?.map(({ concept }) => concept.name)).toEqual(['Pulse', 'Height'])
    expect(stored).toMatchObject({
      drugOrders: [{ drug: { uuid: 'quinine' } }],
      encounterDateTime: '2026-12-26T03:00:00.000Z',
      providers: [nurse],
    })
    expect(await services.eventQueue.getCount()).toBe(1)
  })

  it('lose nothing when two windows save at the same moment', async () => {
    const { encounterUuid } = (await services.encounterService.create(draft())).data
    await Promise.all(
      ['quinine', 'iron'].map(uuid =>
        services.encounterService.create(draft({ encounterUuid, drugOrders: [{ drug: { uuid } }] })),
      ),
    )
    expect((await storedAs(encounterUuid)).drugOrders?.map(({ drug }) => drug?.uuid).sort()).toEqual([
      'iron',
      'quinine',
    ])
  })

  it('belong to the provider that the user acts for', async () => {
    services.$zanvikCookieStore.put('app:clinical:grantProviderAccessData', { uuid: 'doctor', name: 'Dr. Rai' })
    expect((await services.encounterService.create(draft())).data.providers).toEqual([{ uuid: 'doctor' }])
  })

  it('date the observations of a back-dated entry back', async () => {
    const encounterDateTime = new Date(2026, 11, 20)
    const { data } = await services.encounterService.create(
      draft({ encounterDateTime, observations: [entered('Pulse', 72)] }),
    )
    expect(data.observations?.[0]?.observationDateTime).toBe(encounterDateTime.toISOString())
  })

  it('are not queued when the store refuses them', async () => {
    vi.spyOn(store, 'insertEncounterData').mockRejectedValue(new Error('disk full'))
    await expect(services.encounterService.create(draft())).rejects.toThrow('disk full')
    expect(await services.eventQueue.getCount()).toBe(0)
  })

  it('are stored with what they stop in earlier ones, or not at all, though an answer of the server waits to be stored', async () => {
    const tea = { drugNonCoded: 'Tea', dosingInstructions: { dose: 1 }, duration: 5, durationUnits: 'Day(s)' }
    const earlier = await services.encounterService.create(
      draft({ encounterDateTime: new Date(2026, 11, 25), drugOrders: [tea] }),
    )
    const [shown = {}] = drugOrdersOf(earlier.data)
    const changed = [
      { ...shown, uuid: 'sent' },
      { ...replacementOf({ uuid: 'sent' }, tea), uuid: 'hers', dosingInstructions: { dose: 3 } },
    ]
    const read = store.getEncountersByPatientUuid.bind(store)
    vi.spyOn(store, 'getEncountersByPatientUuid').mockImplementationOnce(async (...query) => {
      const known = await read(...query)
      await ifUnlocked(SAVES, () => store.insertEncounterData({ ...earlier.data, drugOrders: changed }))
      return known
    })
    const stop = stopOf(shown, { dateStopped: NOW, scheduledDate: NOW })
    const { data } = await services.encounterService.create(draft({ drugOrders: [{ drugNonCoded: 'Milk' }, stop] }))
    expect(data.drugOrders).toMatchObject([{ drugNonCoded: 'Milk' }])
    expect((await storedAs(earlier.data.encounterUuid)).drugOrders).toMatchObject([
      { dosingInstructions: { administrationInstructions: '{"stopped":true}' } },
    ])
  })

  it('are found while they are active, and not for entries that are dated back', async () => {
    const query = { patientUuid, providerUuids: [nurse.uuid] }
    expect((await services.encounterService.find(query)).data).toMatchObject({
      encounterUuid: null,
      observations: [],
      context: {},
      associatedToPatientProgram: false,
    })
    const { data } = await services.encounterService.create(draft())
    expect((await services.encounterService.find(query)).data).toEqual(data)
    // After midnight the day before may be chosen while the encounter is still active.
    const from = '2026-12-26T00:00:00.000'
    const backDated = { ...query, encounterDateTimeFrom: from, encounterDateTimeTo: from }
    expect((await services.encounterService.find(backDated)).data).toMatchObject({ encounterUuid: null })
  })

  it('are found when a synchronisation has brought another type while the page was open', async () => {
    await services.encounterService.create(draft())
    await store.insertReferenceData('DefaultEncounterType', 'Ward round', null)
    const { data } = await services.encounterService.create(draft())
    const query = { patientUuid, providerUuids: [nurse.uuid] }
    expect((await services.encounterService.find(query)).data).toEqual(data)
  })

  it('are found again for the day that they were dated back to, by whoever wrote them', async () => {
    const encounterDateTime = new Date(2026, 11, 20)
    const { data } = await services.encounterService.create(draft({ encounterDateTime }))
    const found = async (day: string, provider = nurse.uuid) => {
      const at = `2026-12-${day}T00:00:00.000`
      const query = { patientUuid, providerUuids: [provider], encounterDateTimeFrom: at, encounterDateTimeTo: at }
      return (await services.encounterService.find(query)).data.encounterUuid
    }
    expect([await found('20'), await found('20', 'doctor'), await found('19')]).toEqual([
      data.encounterUuid,
      null,
      null,
    ])
  })

  it('are not active while they lie further ahead than a session lasts', async () => {
    const query = { patientUuid, providerUuids: [nurse.uuid] }
    const minutesAhead = async (minutes: number) => {
      const encounterDateTime = new Date(Number(NOW) + minutes * 60_000)
      return (await services.encounterService.create(draft({ encounterDateTime }))).data.encounterUuid
    }
    await minutesAhead(61)
    expect((await services.encounterService.find(query)).data.encounterUuid).toBeNull()
    const active = await minutesAhead(59)
    expect((await services.encounterService.find(query)).data.encounterUuid).toBe(active)
  })

  it.each([
    { minutes: 30, isBackDated: false },
    { minutes: 90, isBackDated: true },
  ])('begun at 23:50 date a value back $minutes minutes later: $isBackDated', async ({ minutes, isBackDated }) => {
    const [begun, later] = [new Date(2026, 11, 25, 23, 50), new Date(2026, 11, 25, 23, 50 + minutes)]
    device.time = begun
    const { encounterUuid } = (await services.encounterService.create(draft())).data
    device.time = later
    const { data } = await services.encounterService.create(
      draft({ encounterUuid, observations: [entered('Pulse', 72)] }),
    )
    expect(data.observations?.[0]?.observationDateTime).toBe((isBackDated ? begun : later).toISOString())
  })

  it('take their type from the login location, not from a program', async () => {
    expect(await services.encounterService.getEncounterType(null, 'l1')).toMatchObject({ data: 'Consultation' })
    const mappings = [{ uuid: 't1' }, { uuid: 't2' }]
    await store.insertReferenceData('LoginLocationToEncounterTypeMapping', { results: [{ mappings }] }, null)
    expect(await services.encounterService.getEncounterType(null, 'l1')).toEqual({ uuid: 't1' })
    expect(await services.encounterService.getEncounterType('p1', 'l1')).toMatchObject({ data: 'Consultation' })
  })

  it('give the standing diagnoses of the patient, the latest first', async () => {
    const diagnosis = (name: string, diagnosisDateTime: string, revised?: boolean) => ({
      codedAnswer: { name },
      diagnosisDateTime,
      revised,
    })
    await store.insertEncounterData(
      anEncounter({
        zanvikDiagnoses: [
          diagnosis('A', '2017-01-02', false),
          diagnosis('B', '2017-05-01', true),
          diagnosis('D', '2018-01-01'),
        ],
      }),
    )
    await store.insertEncounterData(anEncounter({ zanvikDiagnoses: [diagnosis('C', '2017-03-04', false)] }))
    const { data } = await services.diagnosisService.getDiagnoses(patientUuid)
    expect(data.map(({ codedAnswer }) => codedAnswer?.name)).toEqual(['D', 'C', 'A'])
    const consultation = { encounterUuid: 'e1' }
    expect(await services.diagnosisService.populateDiagnosisInformation(patientUuid, consultation)).toBe(consultation)
    expect(consultation).toEqual({ encounterUuid: 'e1', pastDiagnoses: [], savedDiagnosesFromCurrentEncounter: [] })
  })

  describe('prescriptions', () => {
    const order = (uuid: string | undefined, name: string, changes = {}) => ({ uuid, drug: { uuid: name }, ...changes })
    const names = ({ data }: Awaited<ReturnType<typeof services.treatmentService.getPrescribedAndActiveDrugOrders>>) =>
      data.visitDrugOrders?.map(({ drug }) => (drug as { uuid: string }).uuid)
    const visits = ['2026-11-01', '2026-12-01'].map((day, at) =>
      aVisit({ uuid: `visit-${at}`, startDatetime: `${day}T09:00:00.000+0000` }),
    )

    it('are those of the visits asked for; and what was not sent yet', async () => {
      await store.insertEncounterData(anEncounter({ drugOrders: [order(undefined, 'unsent')] }))
      expect(names(await services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, 1))).toEqual([
        'unsent',
      ])
      for (const visit of visits) await store.insertVisitData(visit)
      await store.insertEncounterData(
        anEncounter({
          visitUuid: 'visit-0',
          encounterDateTime: '2026-11-01T10:00:00Z',
          drugOrders: [order('o1', 'old')],
        }),
      )
      const revision = [
        order('o2', 'revised'),
        order('o3', 'revision', { previousOrderUuid: 'o2' }),
        order('o4', 'mistake', { voided: true }),
      ]
      await store.insertEncounterData(
        anEncounter({ visitUuid: 'visit-1', encounterDateTime: '2026-12-01T10:00:00Z', drugOrders: revision }),
      )
      const ask = (count: number, uuids?: string[]) =>
        services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, count, false, uuids)
      expect(names(await ask(1))).toEqual(['unsent', 'revision'])
      expect(names(await ask(2))).toEqual(['unsent', 'revision', 'old'])
      expect(names(await ask(1, ['visit-0']))).toEqual(['old'])
      const { data } = await ask(1, ['visit-1'])
      expect(data.visitDrugOrders?.[0]).toMatchObject({
        creatorName: 'Nurse Tamang',
        visit: { startDateTime: expect.anything() },
      })
    })

    it.each([
      ['during a closed visit', '12-01T11:00', '12-01T12:00', '12-01T09:00'],
      ['after it', '12-01T13:00', '12-01T12:00', '12-01T13:00'],
      ['on the first day of an open one', '12-01T15:00', null, '12-01T09:00'],
      ['on the last day that it was used', '12-03T15:00', null, '12-01T09:00'],
      ['weeks later, for nobody tells of its end', '12-26T09:30', null, '12-26T09:30'],
      ['back-dated to before it', '11-20T09:30', null, '11-20T09:30'],
    ])('that are not sent count to the visit in which they were written: %s', async (_, written, stop, start) => {
      const at = (time: string) => new Date(`2026-${time}`).toISOString()
      const visit = aVisit({ startDatetime: at('12-01T09:00'), stopDatetime: stop && at(stop) })
      await store.insertVisitData(visit)
      await store.insertEncounterData(anEncounter({ visitUuid: visit.uuid, encounterDateTime: at('12-03T10:00') }))
      await store.insertEncounterData(
        anEncounter({ encounterDateTime: at(written), drugOrders: [order(undefined, 'unsent')] }),
      )
      const { data } = await services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, 1)
      expect(data.visitDrugOrders).toMatchObject([{ visit: { startDateTime: at(start) } }])
    })

    it('show a drug that was stopped as stopped, and one just sent whose visit has not arrived', async () => {
      for (const visit of visits) await store.insertVisitData(visit)
      const drugOrders = [order('o1', 'iron'), order('o2', 'iron', { action: 'DISCONTINUE', previousOrderUuid: 'o1' })]
      await store.insertEncounterData(anEncounter({ visitUuid: 'not here yet', drugOrders }))
      await store.insertEncounterData(
        anEncounter({
          visitUuid: 'long ago',
          encounterDateTime: '2020-01-01T10:00:00Z',
          drugOrders: [order('o3', 'old')],
        }),
      )
      const { data } = await services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, 1)
      expect(data.visitDrugOrders).toMatchObject([{ drug: { uuid: 'iron' }, action: 'DISCONTINUE' }])
    })

    it('are absent for a patient without visits', async () => {
      expect(await services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, 1)).toEqual({ data: {} })
    })
  })
})
