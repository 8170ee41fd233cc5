import { beforeEach, expect, it } from 'vitest'
import { ordersAt } from '../../../../tests/treatment/records'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { aPrescriber, namesOf, PATIENT, type Prescriber } from '../testTreatment'

let doctor: Prescriber
beforeEach(async () => {
  doctor = await aPrescriber()
})

const listed = () => doctor.board.tab.bucket.orderSetTreatments

async function find(name: string) {
  await doctor.board.orderSets.getFilteredOrderSets(name)
  const [found] = doctor.board.orderSets.search?.value ?? []
  if (!found) throw new Error(`There is no order set ${name}`)
  return found
}

it('calculates doses from the base each time, and adds one set for two presses', async () => {
  const { orderSets } = doctor.board
  const set = await find('pneumonia')
  await orderSets.addOrderSet(set)
  orderSets.removeOrderSet()
  await Promise.all([orderSets.addOrderSet(set), orderSets.addOrderSet(set)])
  expect(listed().map(line => [line.getDoseAndUnits(), line.sortWeight])).toEqual([
    ['2840 mg', 1],
    ['1065 mg', 2],
  ])
})

it('waits for the whole date: without one a set would start today', async () => {
  const { orderSets } = doctor.board
  const set = await find('pneumonia')
  orderSets.startOn(null, true)
  await orderSets.addOrderSet(set)
  orderSets.toggle()
  expect([listed(), doctor.board.contextChange(), orderSets.isOpen]).toEqual([[], { allow: false }, true])
  orderSets.startOn(new Date(2026, 11, 30))
  await orderSets.addOrderSet(set)
  expect(listed().map(({ effectiveStartDate }) => effectiveStartDate?.getDate())).toEqual([30, 30])
})

it('begins a set on the day that entries are dated back to', async () => {
  const day = DateUtil.subtractDays(DateUtil.today(), 8)
  doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(day)
  await doctor.reload()
  await doctor.board.orderSets.addOrderSet(await find('pneumonia'))
  expect([await doctor.save(), doctor.errors]).toEqual([true, []])
  const begun = ordersAt(doctor.device.server, PATIENT).filter(order => order.orderGroup)
  expect(begun.map(({ effectiveStartDate }) => effectiveStartDate)).toEqual([Number(day), Number(day)])
})

it('saves the ticked lines as one group, with the durations of the set and what was edited', async () => {
  const { entry, orderSets } = doctor.board
  await orderSets.addOrderSet(await find('pregnancy'))
  const [iron, calcium] = listed()
  if (!iron || !calcium) throw new Error('Nothing was added')
  orderSets.include(calcium, false)
  entry.edit(iron)
  entry.form.setNumber('dose', 2)
  entry.add()
  await doctor.add('Calcium')
  await doctor.save()
  expect(doctor.atServer()).toEqual([
    'NEW Albendazole: 1 Tablet(s) Immediately for 1 Day(s)',
    'NEW Calcium 500 mg Tablet: 1 Tablet(s) Twice a day for 5 Day(s)',
    'NEW Iron and Folic Acid 100 mg Tablet: 2 Tablet(s) Once a day for 3 Month(s)',
  ])
  expect(namesOf(doctor.recent.filter(({ orderGroupUuid }) => orderGroupUuid))).toEqual(['Iron', 'Albendazole'])
})

it('adds a conflicting set unticked, and refuses the tick of the line in conflict', async () => {
  const { orderSets } = doctor.board
  await orderSets.addOrderSet(await find('diabetes'))
  expect([namesOf(orderSets.conflicts), listed().map(({ include }) => include)]).toEqual([
    ['Metformin'],
    [false, false],
  ])
  for (const line of listed()) orderSets.include(line, true)
  expect(listed().map(({ include }) => include)).toEqual([false, true])
})

it.each([
  [0.05, 0.1],
  [0.495, 0.495],
  [0.5, 1],
  [12.5, 13],
  [null, undefined],
])('takes a calculated dose of %s as %s', async (value, dose) => {
  const { orderSets } = doctor.board
  doctor.device.server.faults.add({ request: '*/calculateDose', status: 200, body: { value, doseUnit: 'mg' } })
  await orderSets.addOrderSet(await find('pneumonia'))
  expect([listed()[0]?.uniformDosingType.dose, orderSets.failure, orderSets.isLocked]).toEqual(
    dose ? [dose, undefined, true] : [undefined, 'failed', false],
  )
})

it('covers the page while the doses are on their way, and adds nothing to a tab that was left all the same', async () => {
  const { spinner } = doctor.page
  const set = await find('pneumonia')
  expect(spinner.isWaiting).toBe(false)
  const adding = doctor.board.orderSets.addOrderSet(set)
  expect(spinner.isWaiting).toBe(true)
  doctor.leave()
  await adding
  expect(listed()).toHaveLength(0)
})

it('searches from three letters on, drops a late answer, and never takes silence for "none"', async () => {
  const { orderSets } = doctor.board
  const late = orderSets.getFilteredOrderSets('pneumonia')
  await orderSets.getFilteredOrderSets('pn')
  await late
  expect(orderSets.search).toBeUndefined()
  doctor.device.loseServer()
  await orderSets.getFilteredOrderSets('pne')
  expect(orderSets.search?.state).toBe('needsServer')
})

it('leaves no days without a drug whose refill stood behind a line that is unticked, or removed with its set', async () => {
  const { entry, orderSets } = doctor.board
  const today = DateUtil.getDateWithoutTime(DateUtil.now())
  const startsToday = () => DateUtil.isSameDate(doctor.board.tab.bucket.treatments[0]?.effectiveStartDate, today)
  await orderSets.addOrderSet(await find('pregnancy'))
  await doctor.add('Calcium')
  entry.refillConflictingDrug()
  const [, calcium] = listed()
  if (!calcium) throw new Error('Nothing was added')
  const seen = [startsToday()]
  for (const isTicked of [false, true]) {
    orderSets.include(calcium, isTicked)
    seen.push(startsToday())
  }
  orderSets.removeOrderSet()
  expect([...seen, startsToday()]).toEqual([false, true, false, true])
})
