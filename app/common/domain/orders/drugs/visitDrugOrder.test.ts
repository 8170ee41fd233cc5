import { expect, it } from 'vitest'
import type { DrugOrderRecord } from '../../../records/encounter'
import { drugOrdersOf } from './savedOrders'
import { sortDrugOrders, sortDrugOrdersInChronologicalOrder } from './sorting'
import { aSavedLine, march, PARACETAMOL } from './testLines'
import { VisitDrugOrder } from './visitDrugOrder'

const encounterOf = (encounterUuid: string, ...orders: DrugOrderRecord[]) => ({
  encounterUuid,
  patientUuid: 'patient',
  encounterDateTime: march(1, '10:00:00'),
  drugOrders: orders.map(order => Object.freeze({ drug: PARACETAMOL, concept: {}, ...order })),
})

it.each([
  [{ duration: 2, durationUnits: 'Week(s)' }, march(1, '10:00:00'), march(15, '09:59:59')],
  [{ duration: 5, scheduledDate: march(4), autoExpireDate: march(6) }, march(4), march(6)],
  [{}, march(1, '10:00:00'), null],
])('gives the unsent order %j its dates', (order, effectiveStartDate, effectiveStopDate) =>
  expect(drugOrdersOf(encounterOf('own', order))).toMatchObject([
    { effectiveStartDate, effectiveStopDate, isNotSent: true },
  ]),
)

it('sorts days either way, but always from morning to evening and then by number', () => {
  const starts = [march(2, '09:00:00'), march(1, '10:00:00'), march(2, '08:00:00'), march(2, '08:00:00')]
  const lines = starts.map((effectiveStartDate, at) =>
    aSavedLine({ effectiveStartDate, orderNumber: `ORD-0${12 - at}` }),
  )
  expect(sortDrugOrders(lines).map(({ orderNumber }) => orderNumber)).toEqual([9, 10, 12, 11])
  expect(sortDrugOrdersInChronologicalOrder(lines).map(({ orderNumber }) => orderNumber)).toEqual([11, 9, 10, 12])
})

it('keeps of a visit what still matters', () => {
  const revision = (uuid: string, previousOrderUuid: string) => ({ uuid, action: 'REVISE' as const, previousOrderUuid })
  const visit = VisitDrugOrder.create([
    encounterOf(
      'first',
      { uuid: 'A', voided: true },
      { uuid: 'B', action: 'DISCONTINUE' },
      { uuid: 'C' },
      revision('D', 'C'),
      { uuid: 'E' },
    ),
    encounterOf('second', revision('F', 'E'), {}),
  ])
  expect(visit.orders.map(({ uuid }) => uuid)).toEqual(['D', 'E', 'F', undefined])
  expect(visit.hasIPDDrugSchedule()).toBe(false)
})

it('charts each drug over the days of a stay', () => {
  const stopped = { effectiveStopDate: march(2, '11:00:00'), dateStopped: march(2, '11:00:00') }
  const zinc = { drug: null, drugNonCoded: 'Zinc' }
  const toStop = { dosingInstructions: { administrationInstructions: '{"stopped":true}' } }
  const lines = [
    aSavedLine(stopped),
    aSavedLine({ ...zinc, ...stopped }),
    aSavedLine({ ...zinc, effectiveStartDate: march(2, '11:00:01'), effectiveStopDate: march(3) }),
    aSavedLine({ drugNonCoded: 'Tea', effectiveStopDate: march(2, '23:59:59'), ...toStop }),
    aSavedLine({ drugNonCoded: 'Insulin', effectiveStartDate: march(2), effectiveStopDate: null }),
    aSavedLine({ drugNonCoded: 'From the discharge on', effectiveStartDate: march(4, '09:00:00') }),
  ]
  const visit = VisitDrugOrder.createFromDrugOrders(lines, march(1, '10:00:00'), march(4, '09:00:00'))
  const days = visit.ipdDrugSchedule?.days ?? []
  expect(visit.getIPDDrugs().map(drug => [drug.name, ...days.map(({ date }) => drug.getStatusOnDate(date))])).toEqual([
    ['Paracetamol', 'active', 'stopped', 'inactive', 'inactive'],
    ['Zinc', 'active', 'active', 'active', 'inactive'],
    // Stopped from the third day on.
    ['Tea', 'active', 'active', 'inactive', 'inactive'],
    // To be given until further notice.
    ['Insulin', 'inactive', 'active', 'active', 'active'],
  ])
  expect(visit.getDrugOrderGroups().map(({ date }) => date)).toEqual([march(4), march(2), march(1)])
})
