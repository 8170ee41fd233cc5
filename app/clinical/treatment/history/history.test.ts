import { beforeEach, describe, expect, it, vi } from 'vitest'
import { otherHabits } from '../../../../sandbox/server/hospital/habits'
import { ordersAt } from '../../../../tests/treatment/records'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { sortDrugOrdersInChronologicalOrder } from '../../../common/domain/orders/drugs/sorting'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { aPrescriber, LONG_TERM, namesOf, PATIENT, type Prescriber } from '../testTreatment'
import { objectionTo } from './objections'
import { columnsOf } from './sectionColumns'

const ACTIVE = ['Amlodipine', 'Atenolol', 'Doxycycline', 'Metformin', 'Omeprazole']
const dayIn = (days: number) => DateUtil.getDateWithoutTime(DateUtil.addDays(DateUtil.now(), days))

let doctor: Prescriber
beforeEach(async () => {
  doctor = await aPrescriber()
})

describe('the history', () => {
  it.each([
    [{}, [...ACTIVE, 'Paracetamol'], 3],
    [{ numberOfVisits: 0 }, [...ACTIVE, 'Paracetamol'], 1],
    [{ showOnlyActive: true, numberOfVisits: 2 }, ACTIVE, 2],
  ])('with the settings %j', async (drugOrderHistoryConfig, recent, groups) => {
    const { history } = await doctor.open('own', { drugOrderHistoryConfig })
    expect([namesOf(doctor.recent).sort(), history?.drugOrderGroups.length]).toEqual([recent, groups])
  })

  it('lists what is still to come first, and marks the visit of today', async () => {
    doctor.board.actions.refillAll(doctor.recent.filter(line => /^(Aten|Doxy|Para)/.test(line.getDisplayName() ?? '')))
    await doctor.save()
    expect(namesOf(doctor.recent.slice(0, 2))).toEqual(['Doxycycline', 'Paracetamol'])
    expect(doctor.board.history?.drugOrderGroups.map(({ isCurrentVisit }) => isCurrentVisit)).toEqual([
      undefined,
      true,
      false,
      false,
    ])
    expect(doctor.atServer()).toHaveLength(2)
  })

  it('refills no drug that is retired, or given by a later order, alone or with the rest of its visit', () => {
    const { history, tab } = doctor.board
    history?.select(history.drugOrderGroups.at(-1)?.key ?? '')
    const orders = history?.group.drugOrders ?? []
    expect(orders.map(order => [namesOf([order])[0], objectionTo('refill', order, tab)])).toEqual([
      ['Atenolol', 'MEDICATION_WITHOUT_END_KEY'],
      ['Amlodipine', 'MEDICATION_IS_FOLLOWED_KEY'],
      ['Paracetamol', 'MEDICATION_DRUG_RETIRED_KEY'],
    ])
    expect(history?.refillable).toEqual([])
  })

  it('refills a drug that was stopped, from then on', async () => {
    await doctor.stop('Metformin')
    await doctor.save()
    const [stopped] = doctor.recent.filter(line => line.getDisplayName()?.startsWith('Metformin') && line.dateStopped)
    if (stopped) doctor.board.actions.refill(stopped)
    expect([await doctor.save(), doctor.atServer()]).toEqual([
      true,
      ['DISCONTINUE Metformin 500 mg Tablet', 'NEW Metformin 500 mg Tablet: 1 Tablet(s) Twice a day for 30 Day(s)'],
    ])
  })

  it('keeps the active orders when the visits fail to load, and says so', async () => {
    doctor.device.server.faults.add({ request: '*/zanvikcore/drugOrders', status: 500 })
    const { history } = await doctor.open()
    expect([history?.visits.state, namesOf(doctor.recent).sort()]).toEqual(['failed', ACTIVE])
  })
})

describe('a stop', () => {
  it('outlives a failed save and a change of tab, and goes once with what was entered last', async () => {
    doctor = await aPrescriber('online', otherHabits)
    await doctor.stop('Metformin')
    await doctor.stop('Doxycycline')
    doctor.device.server.faults.add({ request: 'POST */zanvikencounter', status: 400, times: 1 })
    expect(await doctor.save()).toBe(false)
    const { actions, tab } = await doctor.open(LONG_TERM)
    actions.undoDiscontinue(doctor.saved('Doxycycline'))
    await actions.setStopReason(doctor.saved('Metformin'), tab.config.stoppedOrderReasonConcepts?.[0] ?? null)
    actions.setStopNotes(doctor.saved('Metformin'), 'Nausea')
    await doctor.save()
    await doctor.save()
    expect(doctor.atServer()).toEqual(['DISCONTINUE Metformin 500 mg Tablet'])
    const stopped = ordersAt(doctor.device.server, PATIENT).filter(({ dateStopped }) => dateStopped)
    expect(stopped).toMatchObject([{ orderReasonConcept: { name: 'Side effects' }, orderReasonText: 'Nausea' }])
    expect(DateUtil.getDateWithoutTime(stopped[0]?.dateStopped)).toBe(dayIn(0))
  })

  it('lies between the day of the consultation and tomorrow, or blocks the save', async () => {
    await doctor.stop('Metformin')
    const order = doctor.saved('Metformin')
    const stopOn = (day: string) => {
      doctor.board.actions.setStopDay(order, day)
      return order.dateStopped
    }
    expect([dayIn(1), dayIn(2), dayIn(-1)].map(stopOn)).toEqual([DateUtil.parse(dayIn(1)), null, null])
    expect([await doctor.save(), doctor.atServer()]).toEqual([false, []])
  })

  it('takes notes for the reasons that the rule names', async () => {
    const { actions, tab } = doctor.board
    const [sideEffects = null, , notAvailable = null] = tab.config.stoppedOrderReasonConcepts ?? []
    const order = doctor.saved('Metformin')
    await actions.discontinue(order)
    expect(order.orderReasonNotesEnabled).toBe(false)
    await actions.setStopReason(order, sideEffects)
    actions.setStopNotes(order, 'Nausea')
    expect(order.orderReasonNotesEnabled).toBe(true)
    await actions.setStopReason(order, notAvailable)
    expect([order.orderReasonNotesEnabled, order.orderReasonText]).toEqual([false, null])
  })

  it('takes the next refill along, whatever revision comes and goes before it', async () => {
    const orders = () =>
      sortDrugOrdersInChronologicalOrder(
        doctor.board.tab.saved.filter(line => line.getDisplayName()?.startsWith('Metformin')),
      )
    for (const last of [0, 1]) {
      doctor.board.actions.refill(orders()[last] as Line)
      await doctor.save()
    }
    const [first, second] = orders() as [Line, Line]
    await doctor.board.actions.discontinue(second)
    doctor.board.actions.revise(first)
    doctor.board.entry.form.setNumber('dose', 2)
    doctor.board.entry.add()
    for (const revision of doctor.lines) doctor.board.newOrders.remove(revision)
    expect(orders().map(line => line.isMarkedForDiscontinue)).toEqual([false, true, true])
  })

  it('takes no refill along that has got a note, before the doctor says which of them holds', async () => {
    doctor.board.actions.refill(doctor.saved('Metformin'))
    await doctor.save()
    const { actions, entry, newOrders, tab } = doctor.board
    const orders = tab.saved.filter(line => line.getDisplayName()?.startsWith('Metformin'))
    const [first, refill] = sortDrugOrdersInChronologicalOrder(orders) as [Line, Line]
    actions.revise(refill)
    entry.form.set('additionalInstructions', 'With water')
    entry.add()
    actions.revise(first)
    entry.form.setNumber('dose', 2)
    entry.form.setNumber('duration', 5)
    entry.add()
    expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_STOPPED_AND_ORDERED_KEY']])
    newOrders.remove(doctor.lines[0] as Line)
    expect(await doctor.save()).toBe(true)
  })

  it('of a drug that another tab orders lets the doctor go there, but not save', async () => {
    doctor.board.actions.refill(doctor.saved('Metformin'))
    await doctor.open(LONG_TERM)
    await doctor.stop('Metformin')
    expect(doctor.board.contextChange()).toEqual({ allow: true })
    doctor.leave()
    expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_STOPPED_AND_ORDERED_KEY']])
  })
})

it('refills an order once, also from two tabs', async () => {
  const refill = () => doctor.board.actions.refill(doctor.saved('Metformin'))
  refill()
  refill()
  await doctor.open(LONG_TERM)
  refill()
  expect([await doctor.save(), doctor.atServer().length]).toEqual([true, 1])
})

it('refills on one tab what another revises: with the new dose, from the new end on', async () => {
  doctor.board.actions.refill(doctor.saved('Metformin'))
  await doctor.open(LONG_TERM)
  doctor.revise('Metformin', 2)
  await doctor.save()
  const [revision, refill] = doctor.board.tab.saved.filter(line => line.getDisplayName()?.startsWith('Metformin'))
  expect([refill?.dosage, revision?.dosage]).toEqual(['2 Tablet(s)', '2 Tablet(s)'])
  expect(refill?.effectiveStartDate).toEqual(DateUtil.addSeconds(revision?.effectiveStopDate, 1))
})

it('notes what was dispensed, but not on an order that is revised, and never twice', async () => {
  const dispensed = () => namesOf(doctor.recent.filter(order => doctor.board.history?.isSet(order, 'Dispensed'))).sort()
  doctor.board.history?.updateAllOrderAttributesByName('Dispensed')
  await doctor.open()
  expect(dispensed()).toEqual(ACTIVE)
  doctor.revise('Metformin', 2)
  await doctor.save()
  expect(dispensed()).toEqual(ACTIVE.filter(name => name !== 'Metformin'))
  doctor.board.history?.updateOrderAttribute(doctor.saved('Atenolol'), 'Dispensed')
  expect(doctor.consultation.drugOrdersWithUpdatedOrderAttributes).toEqual({})
})

describe('sections', () => {
  const listed = () => doctor.board.customHistory?.sections.map(({ orders }) => namesOf(orders.value ?? []).sort())

  it('list their own drugs, and while they list active ones also whatever is being stopped', async () => {
    await doctor.stop('Omeprazole')
    await doctor.open(LONG_TERM)
    expect(listed()).toEqual([
      ['Amlodipine', 'Atenolol', 'Metformin', 'Omeprazole'],
      ['Doxycycline', 'Omeprazole'],
      ['Amlodipine'],
    ])
  })

  it('void an order at once, which then is neither stopped nor in the way', async () => {
    const { customHistory } = await doctor.open(LONG_TERM)
    await doctor.stop('Metformin')
    for (const silence of [{ cut: true }, { status: 504 }]) {
      doctor.page.messagingService.clearAll()
      doctor.device.server.faults.add({ request: 'DELETE *', ...silence, times: 1 })
      await customHistory?.remove(doctor.saved('Metformin'))
      expect(doctor.errors).toEqual(['MEDICATION_NOT_VOIDED_KEY'])
    }
    await customHistory?.remove(doctor.saved('Metformin'))
    expect(doctor.errors).toEqual([])
    expect(listed()?.[0]).toEqual(['Amlodipine', 'Atenolol'])
    await doctor.add('Metformin', { days: null })
    await doctor.save()
    expect(doctor.atServer()).toEqual(['NEW Metformin 500 mg Tablet: 1 Tablet(s) Twice a day'])
  })

  it('void an order that has been revised since, and keep its revision as an order of its own', async () => {
    const { actions, customHistory, entry } = await doctor.open(LONG_TERM)
    for (const name of ['Metformin', 'Atenolol']) {
      doctor.revise(name, 2)
      await customHistory?.remove(doctor.saved(name))
    }
    // One that is still in the form.
    actions.revise(doctor.saved('Amlodipine'))
    entry.form.setNumber('dose', 3)
    await customHistory?.remove(doctor.saved('Amlodipine'))
    entry.add()
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(doctor.atServer()).toEqual([
      'NEW Amlodipine 5 mg Tablet: 3 Tablet(s) Once a day for 60 Day(s)',
      'NEW Atenolol 50 mg Tablet: 2 Tablet(s) Once a day',
      'NEW Metformin 500 mg Tablet: 2 Tablet(s) Twice a day for 30 Day(s)',
    ])
  })

  it('give back the refill that the revision of a voided order had stopped', async () => {
    doctor.board.actions.refill(doctor.saved('Metformin'))
    await doctor.save()
    const { actions, customHistory, entry, tab } = await doctor.open(LONG_TERM)
    const [refill, order] = tab.saved.filter(line => line.getDisplayName()?.startsWith('Metformin')) as [Line, Line]
    actions.revise(order)
    entry.form.setNumber('dose', 2)
    entry.add()
    await customHistory?.remove(order)
    expect([refill.isMarkedForDiscontinue, await doctor.save()]).toEqual([false, false])
    expect(doctor.errors).toEqual(['MEDICATION_ALREADY_ACTIVE_KEY'])
    await customHistory?.remove(refill)
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
  })

  describe("with an order outside the days to which a program limits the tab's active ones", () => {
    async function open() {
      vi.spyOn(doctor.page.treatmentService, 'getActiveDrugOrders').mockResolvedValue([])
      const { customHistory } = await doctor.open(LONG_TERM)
      const orders = customHistory?.sections.flatMap(section => section.orders.value ?? [])
      const order = orders?.find(({ drug }) => drug?.name?.startsWith('Metformin'))
      if (!order) throw new Error('Metformin is not listed')
      return order
    }

    it('stop it', async () => {
      const order = await open()
      await doctor.board.actions.discontinue(order)
      await doctor.open()
      await doctor.save()
      expect(doctor.atServer()).toEqual(['DISCONTINUE Metformin 500 mg Tablet'])
    })

    it('revise it, and what is to come after that follows each change of its duration', async () => {
      const order = await open()
      const { actions, entry } = doctor.board
      actions.revise(order)
      entry.add()
      await doctor.add('Metformin', { dose: 2 })
      entry.refillConflictingDrug()
      for (const revision of doctor.lines.slice(0, 1)) entry.edit(revision)
      entry.form.setNumber('duration', 7)
      entry.add()
      const [revision, next] = doctor.lines
      expect([revision?.duration, next?.follows === revision]).toEqual([7, true])
    })
  })

  it('complete their columns', () => {
    expect(columnsOf(['quantity', 'drugName', 'colour'])).toEqual([
      'quantity',
      'drugName',
      'frequency',
      'route',
      'dosage',
      'startDate',
    ])
    expect(columnsOf()).toEqual(['drugName', 'dosage', 'startDate', 'frequency', 'route'])
  })
})
