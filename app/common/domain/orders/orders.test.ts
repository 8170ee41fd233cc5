// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { anEncounter, anObservation } from '../../records/testRecords'
import { ConceptWeightBasedSorter } from './conceptWeightBasedSorter'
import { DrugOrder, type PrescriptionLine } from './drugOrder'
import { Order } from './order'
import { OrdersMapper } from './ordersMapper'

const catalogue = { setMembers: ['Haemoglobin', 'Glucose', 'Malaria'].map(name => ({ name: { name } })) }

describe('test orders', () => {
  it('are made, changed and stopped', () => {
    const names = [
      { name: 'Haemoglobin', conceptNameType: 'FULLY_SPECIFIED' },
      { name: 'Hb', conceptNameType: 'SHORT' },
    ]
    expect(Order.create({ uuid: 'c1', names })).toEqual({ concept: { uuid: 'c1', displayName: 'Hb' } })
    const saved = { uuid: 'o1', concept: { uuid: 'c1' }, commentToFulfiller: 'fasting', urgency: 'STAT' }
    const change = { concept: { uuid: 'c1' }, previousOrderUuid: 'o1', commentToFulfiller: 'fasting', urgency: 'STAT' }
    expect(Order.revise(saved)).toEqual({ ...change, action: 'REVISE', isDiscontinued: false })
    expect(Order.discontinue(saved)).toEqual({ ...change, action: 'DISCONTINUE' })
  })

  it('stand in the order of the catalogue, each with the results recorded against it', () => {
    const [note, again] = [anObservation('COMMENTS', 'Repeat'), anObservation('COMMENTS', 'Soon')]
    const value = anObservation('Glucose', 5.2)
    const result = anObservation('Glucose', null, { orderUuid: 'glucose', groupMembers: [note, value, again] })
    const group = anObservation('Lab', null, { orderUuid: null, groupMembers: [result] })
    const order = (uuid: string, name: string, changes = {}) => ({ uuid, concept: { uuid: name, name }, ...changes })
    const encounter = anEncounter({
      providers: [{ uuid: 'p1' }],
      observations: [group],
      orders: [
        order('x-ray', 'X-ray'),
        order('glucose', 'Glucose'),
        order('gone', 'Malaria', { voided: true }),
        order('hb', 'Haemoglobin'),
      ],
    })
    const orders = new OrdersMapper().map([encounter], 'orders', catalogue)
    expect(orders.map(({ uuid }) => uuid)).toEqual(['hb', 'glucose', 'x-ray'])
    expect(orders[1]).toMatchObject({
      provider: { uuid: 'p1' },
      encounterUuid: encounter.encounterUuid,
      observations: [{ uuid: result.uuid }],
    })
    expect(orders[1]?.observations?.[0]?.groupMembers).toEqual([
      expect.objectContaining({ value: 5.2, additionalObs: [note, again] }),
    ])
    expect(orders[0]?.observations).toEqual([])
  })

  it('are grouped by day, newest first, or by any field', () => {
    const order = (orderNumber: string, startDate?: string, effectiveStartDate?: string) => ({
      concept: { uuid: 'c' },
      orderNumber,
      startDate,
      effectiveStartDate,
    })
    const orders = [
      order('ORD-9', '2026-12-24T08:00'),
      order('ORD-10', undefined, '2026-12-24T20:00'),
      order('ORD-11', '2026-12-25T08:00'),
    ]
    const encounter = () => anEncounter({ orders: structuredClone(orders) })
    expect(new OrdersMapper().create([encounter()], 'orders')).toEqual([
      { date: new Date(2026, 11, 25), orders: [expect.objectContaining({ orderNumber: 'ORD-11' })] },
      {
        date: new Date(2026, 11, 24),
        orders: [expect.objectContaining({ orderNumber: 'ORD-10' }), expect.objectContaining({ orderNumber: 'ORD-9' })],
      },
    ])
    const early = new OrdersMapper().create(
      [encounter()],
      'orders',
      ({ orderNumber }) => orderNumber !== 'ORD-9',
      'orderNumber',
    )
    expect(early.map(({ orderNumber }) => orderNumber)).toEqual(['ORD-10', 'ORD-11'])
  })

  it('orders lab results and the tests of each panel', () => {
    const panel = { isPanel: true, orderName: 'Blood', tests: [{ testName: 'Malaria' }, { testName: 'Haemoglobin' }] }
    const sorted = new ConceptWeightBasedSorter(catalogue).sortTestResults([panel, { testName: 'Glucose' }])
    expect(sorted).toMatchObject([
      { testName: 'Glucose', sortWeight: 1 },
      { sortWeight: 999, tests: [{ testName: 'Haemoglobin' }, { testName: 'Malaria' }] },
    ])
    expect(new ConceptWeightBasedSorter().sortTestResults(undefined)).toEqual([])
  })
})

describe('drug orders', () => {
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 26, 9) }))
  afterEach(() => void vi.useRealTimers())
  const saved = (line: PrescriptionLine) => JSON.parse(JSON.stringify(DrugOrder.createFromUIObject(line)))

  it('carry a uniform dose with its fraction', () => {
    const line = {
      frequencyType: 'uniform',
      uniformDosingType: { dose: 2, doseFraction: { value: 0.5 }, frequency: 'Twice a day' },
      instructions: 'After meals',
      quantity: 10,
      duration: 5,
      durationUnit: 'Day(s)',
      scheduledDate: new Date('2026-12-27T06:30:00Z'),
    }
    expect(saved(line)).toMatchObject({
      careSetting: 'OUTPATIENT',
      duration: 5,
      durationUnits: 'Day(s)',
      scheduledDate: '2026-12-27T06:30:00.000Z',
      autoExpireDate: null,
      orderGroup: { orderSet: {} },
      dosingInstructions: {
        dose: 2.5,
        frequency: 'Twice a day',
        quantityUnits: 'Unit(s)',
        numberOfRefills: 0,
        administrationInstructions: '{"instructions":"After meals"}',
      },
    })
  })

  it.each([
    [
      'a dose for each time of day',
      { frequencyType: 'variable', variableDosingType: { morningDose: 1, afternoonDose: 0, eveningDose: 1 } },
      false,
      '{"morningDose":1,"afternoonDose":0,"eveningDose":1}',
    ],
    [
      'no dose at all',
      { frequencyType: 'uniform', uniformDosingType: { dose: null }, additionalInstructions: '' },
      false,
      '{"additionalInstructions":""}',
    ],
    ['a dose without a frequency', { frequencyType: 'uniform', uniformDosingType: { dose: 1 } }, undefined, '{}'],
  ])('carry %s', (_, line, frequency, administrationInstructions) => {
    const { dosingInstructions } = saved(line)
    expect([dosingInstructions.frequency, dosingInstructions.administrationInstructions]).toEqual([
      frequency,
      administrationInstructions,
    ])
  })

  it('know on which days they are taken', () => {
    const order = DrugOrder.create({
      effectiveStartDate: '2026-12-25T15:00',
      effectiveStopDate: '2026-12-27T15:00',
      dateStopped: '2026-12-27T10:00',
    })
    const status = [24, 25, 27, 28].map(day => order.getStatusOnDate(new Date(2026, 11, day)))
    expect(status).toEqual(['inactive', 'active', 'stopped', 'inactive'])
    expect([order.isActive(), DrugOrder.create({ effectiveStartDate: '2026-12-25' }).isActive()]).toEqual([true, false])
  })
})
