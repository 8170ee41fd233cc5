import { autorun } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { backAt, clock as serverClock } from '../../../sandbox/server/hospital/dates'
import { conceptUuid } from '../../../sandbox/server/hospital/dictionary'
import { otherHabits as other, standardHabits as standard } from '../../../sandbox/server/hospital/habits'
import { nameOf, ordersAt } from '../../../tests/treatment/records'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { CONFLICTING_DRUGS } from '../../common/util/constants/constants'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { isRefused } from './history/objections'
import { aPrescriber, namesOf, PATIENT, type Prescriber } from './testTreatment'

const { addDays, addSeconds, diffInDaysRegardlessOfTime } = DateUtil

describe.each(Object.entries({ standard, other }))('on a server with %s habits', (_, habits) => {
  let doctor: Prescriber
  let today: Date
  /** The day of the consultation in which the patient was given all that the chart holds: some hours more than nine ago. */
  let begun: number
  beforeEach(async () => {
    // Days are counted, and after midnight the patient's earlier visits lie one further back.
    vi.useFakeTimers({ toFake: ['Date'], now: addSeconds(DateUtil.today(), 12 * 3600) })
    doctor = await aPrescriber('chrome-app', habits)
    today = DateUtil.now()
    begun = takenAtServer('Metformin')[0]?.days[0] ?? 0
  })
  afterEach(() => void vi.useRealTimers())

  async function onDay(days: number) {
    doctor.device.time = addDays(today, days)
    await doctor.reload()
  }

  async function saveAndSend() {
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    doctor.device.time = addSeconds(DateUtil.now(), 1)
    expect([await doctor.device.synchronise(), await doctor.page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
  }

  /** From which day to which day, counted from today, the patient takes what dose, as the server has it. */
  const takenAtServer = (drug: string) =>
    ordersAt(doctor.device.server, PATIENT)
      .filter(order => nameOf(order).startsWith(drug) && order.action !== 'DISCONTINUE')
      .map(({ dateStopped, dosingInstructions, effectiveStartDate, effectiveStopDate }) => {
        const [from, to] = [Number(effectiveStartDate), Number(dateStopped ?? effectiveStopDate)]
        const dayOf = (time: number) => diffInDaysRegardlessOfTime(today, time)
        return { days: [dayOf(from), dayOf(to)], dose: dosingInstructions?.dose, from, to }
      })
      .filter(({ from, to }) => from < to)
      .sort((one, next) => one.from - next.from)
  const days = (drug: string) => takenAtServer(drug).map(({ days, dose }) => [...days, dose])
  /** The same on the screen. */
  const shown = (drug: string) =>
    doctor.recent
      .filter(line => namesOf([line])[0] === drug)
      .map(({ effectiveStartDate: start, effectiveStopDate: stop }) =>
        [start, stop].map(date => diffInDaysRegardlessOfTime(today, date)),
      )
      .sort(([one = 0], [next = 0]) => one - next)

  it('a drug begins when it was prescribed, also three days before that could be sent', async () => {
    await onDay(-3)
    await doctor.add('"Tea"')
    doctor.revise('Metformin', 2)
    await doctor.stop('Omeprazole')
    await doctor.save()
    const before = ['Tea', 'Metformin'].map(shown)
    await onDay(0)
    expect(['Tea', 'Metformin'].map(shown)).toEqual(before)
    await saveAndSend()
    expect(days('Tea')).toEqual([[-3, 2, 1]])
    expect(days('Metformin')).toEqual([
      [begun, -3, 1],
      [-3, 27, 2],
    ])
    expect(days('Omeprazole')).toEqual([[begun, -3, 1]])
    await doctor.reload()
    expect(['Tea', 'Metformin'].map(shown)).toEqual(before)
  })

  it('a drug begins on the day on which it is prescribed, and runs out on its own, also on a page that is open for days', async () => {
    const { actions, entry } = doctor.board
    const doxycycline = doctor.saved('Doxycycline')
    const stopWatching = autorun(() => doxycycline.isActive())
    await doctor.add('"Honey"')
    await doctor.enter('"Milk"')
    doctor.device.time = addDays(today, 6)
    expect([doxycycline.isActive(), doctor.saved('Metformin').isActive()]).toEqual([false, true])
    stopWatching()
    entry.add()
    await doctor.add('"Tea"')
    await doctor.add('"Water"', { start: addDays(today, 5) })
    const [honey] = doctor.lines
    if (honey) entry.edit(honey)
    entry.add()
    actions.refill(doxycycline)
    const listed = doctor.lines.map(({ effectiveStartDate: start, effectiveStopDate: stop }) =>
      [start, stop].map(date => diffInDaysRegardlessOfTime(today, date)),
    )
    expect(listed).toEqual([
      [6, 11],
      [6, 11],
      [6, 11],
      [5, 10],
      [6, 20],
    ])
    await saveAndSend()
    expect(['Honey', 'Milk', 'Tea', 'Water', 'Doxycycline'].map(name => days(name).at(-1)?.slice(0, 2))).toEqual(listed)
  })

  it.each([
    [12, 'Month(s)', 0, [0, 360, 360, 720]],
    [1, 'Month(s)', 1, [1, 30, 31, 60]],
    [5, 'Day(s)', 1, [1, 5, 6, 10]],
  ] as const)(
    'a drug for %s %s, from today or tomorrow on (%s), is refilled before it could be sent',
    async (duration, unit, from, expected) => {
      await doctor.enter('"Tea"', { days: duration, start: from ? addDays(DateUtil.today(), from) : undefined })
      doctor.board.entry.form.setDurationUnit(unit)
      doctor.board.entry.add()
      await doctor.save()
      doctor.board.actions.refill(doctor.saved('Tea'))
      await saveAndSend()
      expect(days('Tea').flatMap(taken => taken.slice(0, 2))).toEqual(expected)
    },
  )

  it('the change of a drug that has run out before it could be sent holds nothing back', async () => {
    doctor.revise('Doxycycline', 2)
    await doctor.stop('Omeprazole')
    await doctor.add('"Tea"')
    await doctor.save()
    await onDay(25)
    await saveAndSend()
    expect(days('Tea')).toEqual([[0, 5, 1]])
    // Older servers take no change of what has run out: the new dose goes on from there.
    const changed = habits.judgesAsOfDay ? 0 : begun + 14
    expect(days('Doxycycline')).toEqual([
      [begun, changed, 1],
      [changed, 14, 2],
    ])
    expect(days('Omeprazole')).toEqual([[begun, habits.judgesAsOfDay ? 0 : begun + 28, 1]])
  })

  it('so does a change that was to end before the drug itself did', async () => {
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Doxycycline'))
    entry.form.setNumber('dose', 2)
    entry.form.setNumber('duration', 2)
    entry.add()
    await doctor.stop('Omeprazole')
    actions.setStopDay(doctor.saved('Omeprazole'), DateUtil.getDateWithoutTime(addDays(today, 1)))
    await doctor.add('"Tea"')
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    await onDay(25)
    expect(namesOf(doctor.recent)).not.toContain('Doxycycline')
    await saveAndSend()
    expect(['Tea', 'Doxycycline', 'Omeprazole'].map(days)).toEqual([
      [[0, 5, 1]],
      [
        [begun, habits.judgesAsOfDay ? 0 : begun + 14, 1],
        [0, 2, 2],
      ],
      habits.judgesAsOfDay
        ? [
            [begun, 0, 1],
            [0, 0, 1],
          ]
        : [[begun, begun + 28, 1]],
    ])
  })

  it('a change that only let such a drug end earlier leaves nothing taken twice', async () => {
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Doxycycline'))
    entry.form.setNumber('duration', 2)
    entry.add()
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    await onDay(25)
    await saveAndSend()
    const shortened = [
      [begun, 0, 1],
      [0, 2, 1],
    ]
    expect(days('Doxycycline')).toEqual(habits.judgesAsOfDay ? shortened : [[begun, begun + 14, 1]])
  })

  it.each([
    [
      'revision',
      async (from: Date) => {
        const { actions, entry } = doctor.board
        actions.revise(doctor.saved('Metformin'))
        entry.form.setNumber('dose', 2)
        entry.form.startOn(from)
        entry.add()
      },
      1,
      [
        [0, 1, 1],
        [1, 31, 2],
      ],
    ],
    [
      'stop',
      async () => {
        await doctor.stop('Metformin')
        doctor.board.actions.setStopDay(doctor.saved('Metformin'), DateUtil.getDateWithoutTime(addDays(today, 1)))
      },
      1,
      [[0, 0, 1]],
    ],
  ] as const)('a %s from a later day leaves the drug until then, without a gap', async (what, change, day, next) => {
    await change(addSeconds(addDays(DateUtil.today(), day), 12 * 3600))
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    const seen = shown('Metformin')
    expect(seen).toEqual(next.map(([from, to]) => [from, to]))
    await doctor.add('Metformin', { dose: 3 })
    expect(doctor.board.entry.alreadyActiveSimilarOrder).toBeDefined()
    doctor.board.entry.clearForm()
    await saveAndSend()
    expect(days('Metformin')).toEqual([[begun, 0, 1], ...next])
    const times = takenAtServer('Metformin')
    for (const [at, { from }] of times.entries()) if (at) expect(from - Number(times[at - 1]?.to)).toBe(1000)
    await doctor.reload()
    expect([what, shown('Metformin')]).toEqual([what, seen])
  })

  it('a drug that is changed or stopped among entries that are dated back changes or ends on their day', async () => {
    doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(addDays(today, -8))
    await doctor.reload()
    await doctor.add('"Tea"', { days: 3 })
    await doctor.add('"Honey"', { days: 30 })
    doctor.revise('Metformin', 2)
    await doctor.stop('Omeprazole')
    await saveAndSend()
    await doctor.reload()
    doctor.revise('Honey', 2)
    await saveAndSend()
    expect(['Tea', 'Honey'].map(days)).toEqual([[[-8, -6, 1]], [[-8, 21, 2]]])
    const honey = ordersAt(doctor.device.server, PATIENT).find(order => nameOf(order) === 'Honey' && order.dateStopped)
    expect(honey?.dateStopped).toBe(honey?.effectiveStartDate)
    // Until the last second of the day before.
    expect(days('Metformin')).toEqual([
      [begun, -9, 1],
      [-8, 21, 2],
    ])
    expect(days('Omeprazole')).toEqual([[begun, -8, 1]])
  })

  it('a revision that begins when the drug has run out leaves it the days that it had', async () => {
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Doxycycline'))
    entry.form.setNumber('dose', 2)
    entry.form.startOn(addDays(today, 10))
    entry.add()
    await saveAndSend()
    expect(days('Doxycycline')).toEqual([
      [begun, begun + 14, 1],
      [10, 24, 2],
    ])
  })

  it('online, a revision from a later day leaves the drug until then too', async () => {
    doctor = await aPrescriber('online', habits)
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Metformin'))
    entry.form.setNumber('dose', 2)
    entry.form.startOn(addDays(today, 1))
    entry.add()
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(days('Metformin')).toEqual([
      [begun, 0, 1],
      [0, 1, 1],
      [1, 31, 2],
    ])
  })

  it('a drug that is to begin tomorrow stands once after its revision, sent or not', async () => {
    await doctor.add('"Tea"', { start: addDays(today, 1) })
    await saveAndSend()
    await doctor.reload()
    doctor.revise('Tea', 2)
    expect(await doctor.save()).toBe(true)
    expect(shown('Tea')).toEqual([[1, 6]])
    await saveAndSend()
    await doctor.reload()
    expect([shown('Tea'), days('Tea')]).toEqual([[[1, 6]], [[1, 6, 2]]])
  })

  it('a drug of today that is moved to tomorrow is not listed for today any more', async () => {
    await doctor.add('"Tea"')
    await saveAndSend()
    await doctor.reload()
    const { actions, entry } = doctor.board
    actions.revise(doctor.saved('Tea'))
    entry.form.startOn(addDays(today, 1))
    entry.add()
    expect(await doctor.save()).toBe(true)
    expect(shown('Tea')).toEqual([[1, 6]])
  })

  it('a stop that was entered a minute before the save, with which its encounter begins, is taken', async () => {
    await doctor.stop('Metformin')
    doctor.device.time = addSeconds(today, 60)
    await saveAndSend()
    expect(days('Metformin')).toEqual([[-9, 0, 1]])
  })

  it('a drug can be stopped and prescribed again before anything is sent', async () => {
    await doctor.stop('Metformin')
    await doctor.save()
    doctor.device.time = addSeconds(DateUtil.now(), 5)
    await (await doctor.reload()).add('Metformin', { dose: 2 })
    await saveAndSend()
    expect(days('Metformin')).toEqual([
      [begun, 0, 1],
      [0, 5, 2],
    ])
  })

  /** Sends what was saved, of which the server may refuse one order. The error log names the patient then. */
  async function sendAllBut(refusesOne: boolean) {
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(await doctor.device.synchronise()).toBe(refusesOne ? 'failed' : 'succeeded')
    expect((await doctor.page.eventQueue.getRefused()).length).toBe(refusesOne ? 1 : 0)
    expect([days('Honey').length, days('Omeprazole').length]).toEqual([1, 2])
  }

  it('a stop from a clock that runs ahead waits until the server has got there, and nothing waits with it', async () => {
    await doctor.add('"Water"')
    await saveAndSend()
    doctor.device.time = addSeconds(today, 1200)
    await doctor.reload()
    for (const drug of ['Metformin', 'Atenolol']) await doctor.stop(drug)
    await doctor.add('"Honey"')
    doctor.revise('Omeprazole', 2)
    vi.spyOn(serverClock, 'now').mockReturnValue(addSeconds(today, 600))
    await sendAllBut(!habits.endsDrugsOnDayAskedFor)
    doctor.device.time = addSeconds(DateUtil.now(), 5)
    expect([await doctor.device.synchronise(), await doctor.page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
    expect(['Metformin', 'Atenolol'].map(drug => days(drug).at(-1)?.[1])).toEqual([0, 0])
  })

  /** On these days a nurse gives tea, and then changes or stops it. */
  function asNurse(...steps: readonly [day: number, action: DrugOrderRecord['action']][]) {
    const { hospital } = doctor.device.server
    const nurse = hospital.accounts.find(({ username }) => username === 'nurse')
    const [known] = ordersAt(doctor.device.server, PATIENT)
    const concept = { uuid: conceptUuid('Other Medicine') }
    const tea = { ...known, concept, drug: null, drugNonCoded: 'Tea', dateActivated: null, scheduledDate: null }
    let previousOrderUuid: DrugOrderRecord['uuid'] = null
    for (const [day, action] of steps) {
      const order: DrugOrderRecord = { ...tea, uuid: null, action, previousOrderUuid }
      const encounter = { encounterUuid: '', patientUuid: PATIENT, drugOrders: [order] }
      const saved = backAt(addSeconds(today, day * 86_400), () => nurse && hospital.saveEncounter(encounter, nurse))
      previousOrderUuid = saved?.drugOrders?.[0]?.uuid
    }
  }

  it('a drug that a colleague has given and stopped before it could be sent keeps nothing else from the server', async () => {
    await onDay(-3)
    await doctor.add('"Tea"', { days: 30 })
    await doctor.add('"Honey"')
    doctor.revise('Omeprazole', 2)
    asNurse([-4, 'NEW'], [-1, 'DISCONTINUE'])
    expect(await doctor.save()).toBe(true)
    await onDay(0)
    const { judgesAsOfDay } = doctor.device.server.hospital.habits
    await sendAllBut(judgesAsOfDay)
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(days('Tea')).toEqual([
      [-4, -1, 1.5],
      [judgesAsOfDay ? -1 : -3, 27, 1],
    ])
  })

  it.each(['REVISE', 'DISCONTINUE'] as const)(
    'a drug that a colleague gave on all of its days, until a %s, waits until it is taken back',
    async change => {
      await onDay(-3)
      await doctor.add('"Tea"', { days: 1 })
      await doctor.add('"Honey"')
      doctor.revise('Omeprazole', 2)
      asNurse([-4, 'NEW'], [-1, change])
      expect(await doctor.save()).toBe(true)
      await onDay(0)
      const { judgesAsOfDay } = doctor.device.server.hospital.habits
      await sendAllBut(judgesAsOfDay)
      const given = days('Tea')
      if (judgesAsOfDay) await takeBack()
      expect(days('Tea')).toEqual(given)
    },
  )

  it.each([
    ['since its day', -3, 0],
    ["meanwhile, under a device's clock that is a day behind,", -1, 1],
  ])('a drug that a colleague has given %s waits, though the server would give both', async (_, day, ahead) => {
    await onDay(day)
    await doctor.add('"Tea"', { days: 30 })
    await doctor.add('"Honey"')
    doctor.revise('Omeprazole', 2)
    expect(await doctor.save()).toBe(true)
    asNurse([-1 / 24, 'NEW'])
    await onDay(-ahead)
    vi.spyOn(serverClock, 'now').mockReturnValue(today)
    const { journal } = doctor.device.server
    journal.clear()
    await sendAllBut(true)
    const given = days('Tea')
    expect(given).toHaveLength(1)
    // Once, and again after a change has arrived.
    expect(journal.sentTo('drugOrders/active').length).toBeLessThanOrEqual(2)
    await takeBack()
    expect(days('Tea')).toEqual(given)
  })

  /** Settles the one order that the server refuses, as its mark says. */
  async function takeBack() {
    await doctor.reload()
    const refused = doctor.recent.filter(isRefused)
    expect(refused).toHaveLength(1)
    for (const order of refused) await doctor.board.actions.discontinue(order)
    await saveAndSend()
  }

  /** Ten minutes later, at the server. */
  function colleagueChangesTea(change: DrugOrderRecord) {
    doctor.device.time = addSeconds(today, 600)
    const { hospital } = doctor.device.server
    const [tea] = ordersAt(doctor.device.server, PATIENT).filter(order => nameOf(order) === 'Tea')
    const order = { ...tea, uuid: null, previousOrderUuid: tea?.uuid, dateActivated: null, ...change }
    for (const nurse of hospital.accounts.filter(({ username }) => username === 'nurse'))
      hospital.saveEncounter({ encounterUuid: '', patientUuid: PATIENT, drugOrders: [order] }, nurse)
  }

  /** Tea is refilled, and a colleague changes its order before that could be sent. */
  async function refillUnder(change: DrugOrderRecord) {
    await doctor.add('"Tea"')
    await saveAndSend()
    await doctor.reload()
    doctor.board.actions.refill(doctor.saved('Tea'))
    await doctor.add('"Honey"')
    doctor.revise('Omeprazole', 2)
    expect(await doctor.save()).toBe(true)
    colleagueChangesTea(change)
  }

  it.each([
    ['longer', 10, 0],
    ['fewer days', 2, 0],
    ['fewer days, over by now,', 2, 4],
  ])(
    'a refill begins when its drug ends, though a colleague has given that for %s before it could be sent',
    async (_, duration, later) => {
      await refillUnder({ action: 'REVISE', duration, scheduledDate: null, autoExpireDate: null })
      doctor.device.time = addSeconds(addDays(today, later), 1200)
      await sendAllBut(true)
      expect(await doctor.device.synchronise()).toBe('succeeded')
      expect(days('Tea')).toEqual([
        [0, 0, 1],
        [0, duration, 1],
        [duration, duration + 5, 1],
      ])
    },
  )

  it.each([0, 1])(
    'a refill waits when a colleague has stopped its drug before it could be sent, %s days later',
    async later => {
      await refillUnder({ action: 'DISCONTINUE' })
      doctor.device.time = addSeconds(addDays(today, later), 1200)
      await sendAllBut(true)
      expect(days('Tea')).toEqual([[0, 0, 1]])
      await doctor.reload()
      expect(doctor.saved('Tea').savedOrder?.isRefused).toBe(true)
      await doctor.stop('Tea')
      await saveAndSend()
      expect(days('Tea')).toEqual([[0, 0, 1]])
    },
  )

  it('a refill is taken back with the revision that it goes on with, of what a colleague has stopped', async () => {
    await doctor.add('"Tea"')
    await saveAndSend()
    await doctor.reload()
    doctor.revise('Tea', 2)
    doctor.board.actions.refill(doctor.saved('Tea'))
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    colleagueChangesTea({ action: 'DISCONTINUE' })
    doctor.device.time = addSeconds(today, 1200)
    expect(await doctor.device.synchronise()).toBe('failed')
    await doctor.reload()
    const [revision] = doctor.recent.filter(order => isRefused(order) && !order.isScheduled())
    if (revision) await doctor.board.actions.discontinue(revision)
    await saveAndSend()
    expect(days('Tea')).toEqual([[0, 0, 1]])
  })

  it('a drug that is typed in other letters is the same', async () => {
    await doctor.add('"Vitamin C"')
    await saveAndSend()
    await (await doctor.reload()).add('"vitamin c"')
    expect(doctor.board.entry.alreadyActiveSimilarOrder).toBeDefined()
    const { hospital } = doctor.device.server
    const [tea] = ordersAt(doctor.device.server, PATIENT).filter(order => nameOf(order) === 'Vitamin C')
    const nurse = hospital.accounts.find(({ username }) => username === 'nurse')
    await (await doctor.reload()).add('"honey"')
    const drugOrders = [{ ...tea, drugNonCoded: 'Honey', dateActivated: null }]
    if (nurse) hospital.saveEncounter({ encounterUuid: '', patientUuid: PATIENT, drugOrders }, nurse)
    await doctor.device.synchronise()
    expect([await doctor.save(), doctor.errors]).toEqual([false, [CONFLICTING_DRUGS]])
  })
})

it.each([
  { field: 'shown', hiddenFields: [], frequency: 'Twice a day', isAsked: true, quantity: 60 },
  { field: 'hidden', hiddenFields: ['quantity'], frequency: 'Twice a day', isAsked: false, quantity: 60 },
  { field: 'hidden', hiddenFields: ['quantity'], frequency: 'When the moon is full', isAsked: true, quantity: 0 },
])(
  'a refill of an order without a quantity, $frequency, never goes without one in its own unit when the field is $field',
  async ({ hiddenFields, frequency, isAsked, quantity }) => {
    const doctor = await aPrescriber('chrome-app')
    await doctor.open('allMedicines', { inputOptionsConfig: { hiddenFields } })
    const metformin = doctor.saved('Metformin')
    const dosing = { uniformDosingType: { dose: 1, doseUnits: 'mg', frequency } }
    Object.assign(metformin, { ...dosing, quantity: null, quantityUnit: null })
    doctor.board.actions.revise(metformin)
    const { line: revision } = doctor.board.entry.form
    expect([revision.quantity || 0, revision.quantityUnit]).toEqual([quantity, 'mg'])
    doctor.board.entry.clearForm()
    doctor.board.actions.refill(metformin)
    const [line] = doctor.lines
    if (!line) throw new Error('Nothing was refilled')
    expect([line.isQuantityAsked, line.quantity, line.quantityUnit]).toEqual([isAsked, quantity, 'mg'])
    if (isAsked) {
      line.quantity = 0
      expect([doctor.board.contextChange().allow, await doctor.save()]).toEqual([false, false])
      line.quantity = 40
    }
    expect([await doctor.save(), await doctor.device.synchronise()]).toEqual([true, 'succeeded'])
  },
)

it('a refill among entries that are dated back begins on their day, or when the drug has run out', async () => {
  const doctor = await aPrescriber('online', standard)
  const day = DateUtil.subtractDays(DateUtil.today(), 2)
  doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(day)
  await doctor.reload()
  const orders = ['Paracetamol', 'Doxycycline'].map(name => doctor.recent.find(line => namesOf([line])[0] === name))
  doctor.board.actions.refillAll(orders.filter(order => order !== undefined))
  expect([await doctor.save(), doctor.errors]).toEqual([true, []])
  const starts = ordersAt(doctor.device.server, PATIENT).slice(0, 2)
  const runOut = Number(orders[1]?.effectiveStopDate)
  expect(starts.map(({ effectiveStartDate }) => effectiveStartDate)).toEqual([Number(day), runOut + 1000])
})

it.each(
  (['online', 'chrome-app'] as const).flatMap(platform =>
    ['stopped', 'revised'].map(change => [change, platform] as const),
  ),
)(
  'a drug that is %s among entries that are dated back ends on the day that is chosen, on %s',
  async (change, platform) => {
    const doctor = await aPrescriber(platform, standard)
    const [encounterDay, lastDay] = [6, 4].map(days => DateUtil.subtractDays(DateUtil.today(), days)) as [Date, Date]
    doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(encounterDay)
    await doctor.reload()
    if (change === 'stopped') {
      await doctor.stop('Metformin')
      doctor.board.actions.setStopDay(doctor.saved('Metformin'), String(DateUtil.getDateWithoutTime(lastDay)))
    } else {
      doctor.board.actions.revise(doctor.saved('Metformin'))
      doctor.board.entry.form.startOn(DateUtil.addSeconds(lastDay, 1))
      doctor.board.entry.add()
    }
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    if (platform !== 'online') await doctor.device.synchronise()
    const ends = ordersAt(doctor.device.server, PATIENT).flatMap(({ dateStopped }) => dateStopped ?? [])
    expect(ends).toEqual([Number(lastDay)])
  },
)

it.each(['online', 'chrome-app'] as const)(
  'a drug that was given among entries that are dated back can be stopped and changed there, on %s',
  async platform => {
    const doctor = await aPrescriber(platform, standard)
    const day = DateUtil.subtractDays(DateUtil.today(), 4)
    doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(day)
    await doctor.reload()
    const save = async () => {
      expect([await doctor.save(), ...doctor.errors]).toEqual([true])
      if (platform !== 'online') expect(await doctor.device.synchronise()).toBe('succeeded')
      await doctor.reload()
    }
    for (const name of ['"Tea"', '"Milk"']) await doctor.add(name, { days: 10 })
    await save()
    await doctor.stop('Tea')
    doctor.revise('Milk', 2)
    await save()
    const ends = (name: string) =>
      ordersAt(doctor.device.server, PATIENT)
        .filter(order => nameOf(order) === name && order.action !== 'DISCONTINUE')
        .map(({ effectiveStopDate }) => (Number(effectiveStopDate) - Number(day)) / 1000)
        .sort((one, next) => one - next)
    // Midnight would be the end of another day.
    expect([ends('Tea'), ends('Milk')]).toEqual([[1], [0, 10 * 24 * 3600 - 1]])
  },
)

it.each(['online', 'chrome-app'] as const)(
  'an order of another program, without a unit of duration, can be stopped, changed and refilled on %s',
  async platform => {
    const doctor = await aPrescriber(platform, standard)
    const orders = ordersAt(doctor.device.server, PATIENT).filter(order => /^(Metf|Omep|Doxy)/.test(nameOf(order)))
    for (const order of orders) Object.assign(order, { duration: null, durationUnits: null })
    if (platform !== 'online') await doctor.device.setUp('doctor')
    await doctor.reload()
    await doctor.stop('Metformin')
    doctor.board.actions.revise(doctor.saved('Omeprazole'))
    doctor.board.entry.form.setNumber('dose', 3)
    doctor.board.entry.form.setNumber('duration', 5)
    doctor.board.entry.add()
    expect([await doctor.save(), ...doctor.errors]).toEqual([true])
    if (platform !== 'online') expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(doctor.atServer()).toHaveLength(2)
  },
)
