/*
 * Checks what reaches the server when a doctor's stops, revisions, refills and new lines are
 * saved, online and on a device. Tests begin at ten o'clock on a fixed clock and move it on
 * between saves, so that later orders get later times. Orders by others are written to the server
 * as a nurse's, and have to be synchronised and the tab opened again before the doctor sees them.
 * Most results are read back from the server, some from the tab after it is reopened.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { conceptOf, drug } from '../../../sandbox/server/hospital/cases/chart'
import { backAt } from '../../../sandbox/server/hospital/dates'
import { nameOf, ordersAt } from '../../../tests/treatment/records'
import { replacementOf, stopOf } from '../../common/domain/merge/drugs/drugOrderChanges'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { generateUuid } from '../../common/util/uuid'
import { aPrescriber, namesOf, PATIENT, type Prescriber } from './testTreatment'

const CETIRIZINE = 'Cetirizine 10 mg Tablet'
const BEGIN = DateUtil.addSeconds(DateUtil.today(), 10 * 3600)

/**
 * Counted from ten o'clock today; a negative count lies before it, so `minute(-5)` is 9:55.
 */
const minute = (count: number) => DateUtil.addSeconds(BEGIN, count * 60)

describe.each(['online', 'chrome-app'] as const)('what is saved on %s', platform => {
  let doctor: Prescriber

  beforeEach(async () => {
    vi.setSystemTime(minute(0))
    doctor = await aPrescriber(platform)
  })
  afterEach(() => void vi.useRealTimers())

  // Online there is nothing to synchronise, so the check is passed over.
  const synchronise = async () => platform === 'online' || expect(await doctor.device.synchronise()).toBe('succeeded')

  /** One a second, some minutes before the doctor began. */
  let ordered = 0
  function nurseOrders(...drugOrders: DrugOrderRecord[]) {
    const { hospital } = doctor.device.server
    const nurse = hospital.accounts.find(({ username }) => username === 'nurse')
    // A new encounter for every call keeps these orders apart from the doctor's, which `savedOf`
    // finds by their encounter. It lies a day back, so a drug given without a date of its own has
    // been taken since yesterday.
    const encounter = { encounterUuid: generateUuid(), encounterDateTime: minute(-24 * 60), patientUuid: PATIENT }
    backAt(DateUtil.addSeconds(minute(-5), ordered++), () => {
      if (nurse) hospital.saveEncounter({ ...encounter, drugOrders }, nurse)
    })
  }

  async function givenYesterday(...drugOrders: DrugOrderRecord[]) {
    nurseOrders(...drugOrders)
    // The order matters: the device has to fetch the nurse's orders before the tab is opened, or
    // it would list the old ones.
    await synchronise()
    await doctor.open()
  }

  // Saves, brings the result to the server and returns the last order of this consultation whose
  // name begins with `name`, or undefined. Several tests call it only for the saving.
  async function savedOf(name: string) {
    expect(await doctor.save(), String(doctor.errors)).toBe(true)
    await synchronise()
    return ordersAt(doctor.device.server, PATIENT)
      .filter(order => nameOf(order).startsWith(name) && order.encounterUuid === doctor.consultation.encounterUuid)
      .at(-1)
  }

  it('is a stop, and after it the same drug anew, which could not be added before', async () => {
    await doctor.stop('Atenolol')
    await doctor.add('Atenolol')
    const { alreadyActiveSimilarOrder, canReviseConflictingDrug } = doctor.board.entry
    // The similar order is found although it is marked, and it can't be revised instead. So the
    // new line has to wait until the stop is saved.
    expect([alreadyActiveSimilarOrder?.isMarkedForDiscontinue, canReviseConflictingDrug]).toEqual([true, false])
    doctor.board.entry.clearForm()
    expect(await savedOf('Atenolol')).toMatchObject({ action: 'DISCONTINUE' })
    vi.setSystemTime(minute(1))
    await doctor.add('Atenolol')
    expect(await savedOf('Atenolol')).toMatchObject({ action: 'NEW', duration: 5 })
  })

  it('is a stop of what begins tomorrow, when the drug is stopped from then on', async () => {
    const tomorrow = DateUtil.addDays(DateUtil.today(), 1)
    doctor.board.actions.revise(doctor.saved('Doxycycline'))
    doctor.board.entry.form.startOn(tomorrow)
    doctor.board.entry.add()
    await savedOf('Doxycycline')
    vi.setSystemTime(minute(1))
    await doctor.open()
    // The revision that begins tomorrow is scheduled, which leaves the order that is taken today.
    const today = doctor.board.tab.saved.filter(line => namesOf([line])[0] === 'Doxycycline' && !line.isScheduled())
    for (const line of today) {
      await doctor.board.actions.discontinue(line)
      doctor.board.actions.setStopDay(line, DateUtil.getDateWithoutTime(tomorrow))
    }
    await savedOf('Doxycycline')
    const stops = doctor.atServer().filter(order => order.startsWith('DISCONTINUE'))
    // The count shows that the loop above did find its line; an empty list would have passed it
    // without doing anything.
    expect([today.length, stops]).toEqual([1, ['DISCONTINUE Doxycycline 100 mg Capsule']])
    await doctor.open()
    const taken = doctor.board.tab.saved.filter(line => namesOf([line])[0] === 'Doxycycline')
    // One order is left, and it ends at 23:59:59 today, a second before the stop day begins. The
    // one that was to begin tomorrow is gone.
    expect(taken.map(line => line.effectiveStopDate)).toEqual([DateUtil.subtractSeconds(tomorrow, 1)])
  })

  it.each([
    ['a new drug', 'Cetirizine', 3, () => doctor.add('Cetirizine', { dose: 2, days: 30 })],
    ['a drug that is then taken as needed', 'Cetirizine', 2, () => doctor.add('Cetirizine', { dose: 2, days: 30 })],
    ['a revised one', 'Metformin', 3, () => doctor.revise('Metformin', 2)],
  ])(
    'is the dose of %s until another one begins, which the same consultation has set for a later day',
    async (_, name, next, prescribe) => {
      const later = DateUtil.addDays(DateUtil.today(), 5)
      await prescribe()
      // Saved first, so that the later dose revises an order of the same encounter and not a line
      // that is still new.
      await doctor.save()
      vi.setSystemTime(minute(1))
      doctor.board.actions.revise(doctor.saved(name))
      doctor.board.entry.form.startOn(later)
      doctor.board.entry.form.setNumber('dose', next)
      // Only the second case has 2 as its next dose. Its dose stays the same, so being taken as
      // needed is all that changes.
      doctor.board.entry.form.set('asNeeded', next === 2)
      doctor.board.entry.add()
      await savedOf(name)
      await doctor.open()
      const taken = doctor.board.tab.saved
        .filter(line => namesOf([line])[0] === name)
        .sort((one, other) => Number(one.effectiveStartDate) - Number(other.effectiveStartDate))
      // The first order is cut to the five days before `later`, ending a second before it. The
      // second runs its full 30 days from there.
      expect(taken.map(line => [line.uniformDosingType.dose, line.effectiveStopDate])).toEqual([
        [2, DateUtil.subtractSeconds(later, 1)],
        [next, DateUtil.subtractSeconds(DateUtil.addDays(later, 30), 1)],
      ])
    },
  )

  it('is an order that lasts longer, and the next one put off by hand', async () => {
    const metformin = () => doctor.board.tab.saved.filter(line => namesOf([line])[0] === 'Metformin')
    doctor.board.actions.refill(doctor.saved('Metformin'))
    await savedOf('Metformin')
    vi.setSystemTime(minute(1))
    await doctor.open()
    const later = DateUtil.addDays(DateUtil.today(), 70)
    const { actions, entry } = doctor.board
    // False sorts before true, so the running order is revised before its scheduled refill.
    for (const line of metformin().sort((one, next) => Number(one.isScheduled()) - Number(next.isScheduled()))) {
      actions.revise(line)
      entry.form.set('additionalInstructions', 'With milk')
      // Only the refill is moved, to 70 days from now; the running order is revised as of the
      // present minute.
      if (line.isScheduled()) entry.form.startOn(later)
      entry.add()
    }
    await savedOf('Metformin')
    await doctor.open()
    // The revised order begins when it was saved and the refill on the chosen day, so neither has
    // pushed the other aside.
    expect(
      metformin()
        .map(line => Number(line.effectiveStartDate))
        .sort(),
    ).toEqual([Number(minute(1)), Number(later)])
  })

  describe('an order that ran out after the encounter had begun', () => {
    async function beginEncounter(...others: DrugOrderRecord[]) {
      // The order ends at 10:10, while the encounter begins with the save of the tea at 10:00. The
      // tests then go on at 10:20.
      await givenYesterday({ ...drug(CETIRIZINE, 1), autoExpireDate: minute(10) }, ...others)
      await doctor.add('"Tea"')
      await doctor.save()
    }
    // Without an order this is NaN, which fails each of the comparisons below.
    const startOf = async () => Number((await savedOf('Cetirizine'))?.effectiveStartDate)

    it('is followed by a new line of its drug, though the tab no longer lists it', async () => {
      await beginEncounter()
      vi.setSystemTime(minute(20))
      await doctor.open()
      await doctor.add('Cetirizine')
      // The line is added at 10:20, but it follows straight on the old order: 10:10 and one
      // second.
      expect(await startOf()).toBe(Number(minute(10)) + 1000)
    })

    it('is followed by a line whose own time began later, on a tab that was open all along', async () => {
      await beginEncounter()
      vi.setSystemTime(minute(20))
      // The tab isn't opened again, so it still holds the order that has run out. The line first
      // begins in three days and is then brought forward to now.
      await doctor.add('Cetirizine', { start: DateUtil.addDays(DateUtil.today(), 3) })
      const { entry } = doctor.board
      for (const line of doctor.lines) entry.edit(line)
      entry.form.startOn(DateUtil.now())
      entry.add()
      expect(await startOf()).toBeGreaterThan(Number(minute(10)))
    })

    it('does not stand in the way of revising its refill', async () => {
      await beginEncounter({ ...drug(CETIRIZINE, 5), scheduledDate: minute(11) })
      vi.setSystemTime(minute(20))
      await doctor.open()
      doctor.revise('Cetirizine', 2)
      // The refill began at 10:11, and its revision must not reach back into the order before it.
      expect(await startOf()).toBeGreaterThanOrEqual(Number(minute(11)))
    })
  })

  describe('a stop that is marked on the first step of a tapering dose, when the tab is opened again', () => {
    // Ten days on, well after the five days of the first step, so the two steps never overlap.
    const LATER = minute(10 * 24 * 60)
    // Orders that are neither stopped nor stops themselves. It is read from the server at each
    // call, so `first` and `second` find the newest version after every revision.
    const standing = () =>
      ordersAt(doctor.device.server, PATIENT).filter(
        order => nameOf(order).startsWith('Cetirizine') && !order.dateStopped && order.action !== 'DISCONTINUE',
      )
    const isLater = ({ effectiveStartDate }: DrugOrderRecord) => Number(effectiveStartDate) >= Number(LATER)
    const first = () => standing().find(order => !isLater(order)) ?? {}
    const second = () => standing().find(isLater) ?? {}
    const revise = (order: DrugOrderRecord) =>
      nurseOrders(replacementOf(order, { ...order, uuid: null, dateActivated: null }))
    const stop = (order: DrugOrderRecord) => nurseOrders(stopOf(order, { dateActivated: null }))
    /** The second step, which would be stopped with the first, is to stay. */
    async function mark() {
      const { actions, tab } = doctor.board
      await actions.discontinue(tab.lineOf(first()))
      // Has to come after the stop of the first step, which is what marks the second.
      actions.undoDiscontinue(tab.lineOf(second()))
    }
    // The changes run one after another on the server while the doctor's mark is still unsaved.
    // Only then does the tab learn of them.
    async function reopenAfter(...changes: (() => void)[]) {
      for (const change of changes) change()
      await synchronise()
      await doctor.open()
    }

    beforeEach(() => givenYesterday(drug(CETIRIZINE, 5), { ...drug(CETIRIZINE, 5), scheduledDate: LATER }))

    it.each([2, 3])('is refused after %i revisions by others, until it is put on the last', async count => {
      await mark()
      // Each function looks up `first()` when it is run, so the second revision replaces the first
      // one and not the original.
      await reopenAfter(...Array.from({ length: count }, () => () => revise(first())))
      // Opened once more, since the refusal must outlast another look at the tab.
      await doctor.open()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      // The old marks point to an order that has been replaced. They are taken back before the
      // stop is put on the order that runs now.
      for (const marked of doctor.consultation.discontinuedDrugs) doctor.board.actions.undoDiscontinue(marked)
      await mark()
      await savedOf('Cetirizine')
      // Only the later step still stands, so the renewed stop has reached the last revision.
      expect(standing().map(isLater)).toEqual([true])
    })

    it('is refused when the last revision by others is of another drug', async () => {
      // The replacement names another drug, so the marked order lives on under a different name.
      const changeDrug = (order: DrugOrderRecord) =>
        nurseOrders(replacementOf(order, drug('Amoxicillin 500 mg Capsule', 5)))
      await mark()
      await reopenAfter(
        () => revise(first()),
        () => changeDrug(first()),
      )
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      const [marked] = doctor.consultation.discontinuedDrugs
      if (marked) doctor.board.actions.undoDiscontinue(marked)
      // Once its mark is taken back, the replaced order must not return among the recent lines.
      expect(doctor.recent).not.toContain(marked)
      expect(await doctor.save()).toBe(true)
    })

    it('is no obstacle when others have stopped it, and have prescribed the drug anew and revised that', async () => {
      await mark()
      await reopenAfter(
        () => stop(first()),
        () => nurseOrders({ ...drug(CETIRIZINE, 2), scheduledDate: minute(1) }),
        () => revise(first()),
      )
      expect(await doctor.save()).toBe(true)
      // The others' new order stays beside the second step: the mark was for the stopped order and
      // doesn't pass to one that was prescribed anew.
      expect(standing().map(isLater)).toEqual([true, false])
    })

    // In none of these cases does a revision of the marked order still run: it is untouched, or
    // the others' last word on it was a stop.
    it.each([
      ['revised the other step twice', [() => revise(second()), () => revise(second())]],
      ['stopped it, and revised the other step', [() => stop(first()), () => revise(second())]],
      ['stopped it after two revisions', [() => revise(first()), () => revise(first()), () => stop(first())]],
    ])('is no obstacle when others have %s', async (_, changes) => {
      // Revised before it is marked, so the second step that is kept is already a replacement.
      await reopenAfter(() => revise(second()))
      await mark()
      // Gives the save something to send even where the others have stopped the drug already.
      await doctor.add('"Tea"')
      await reopenAfter(...changes)
      await savedOf('Tea')
      expect(standing().map(isLater)).toEqual([true])
    })
  })

  it.each([
    ['{"dose":"2 drops","doseUnits":"Drop(s)"}', '2 Drop(s)'],
    ['{"dose":"1/2","doseUnits":"Tablet(s)"}', '1/2 Tablet(s)'],
  ])('a refill keeps the dose that another program wrote as %s', async (administrationInstructions, dose) => {
    await givenYesterday({ ...drug(CETIRIZINE, 5), dosingInstructions: { administrationInstructions } })
    doctor.board.actions.refill(doctor.saved('Cetirizine'))
    // Entered by hand, because a line whose quantity is asked for and missing would be refused.
    for (const line of doctor.lines) line.quantity = 10
    await doctor.open()
    await doctor.add('"Tea"')
    expect(doctor.lines[0]?.getDescription()).toBe(`${dose}, Oral - 5 Day(s)`)
    await savedOf('Cetirizine')
    const { saved } = (await doctor.reload()).board.tab
    // Both the nurse's order and its refill have to show the dose as it was written.
    expect(saved.filter(line => line.drug?.name === CETIRIZINE).map(({ dosage }) => dosage)).toEqual([dose, dose])
  })

  it('a revision lasts as long as its order, whose unit the server tells in another language', async () => {
    const months = { ...drug(CETIRIZINE, 3, { timesADay: 2 }), durationUnits: 'Mois' }
    await givenYesterday(months)
    doctor.revise('Cetirizine', 2)
    expect(doctor.lines).toMatchObject([{ duration: 3, durationUnit: 'Month(s)', durationInDays: 90 }])
    // Three months count as 3 × 30 = 90 days, and 2 tablets twice a day for 90 days make 360.
    expect(await savedOf('Cetirizine')).toMatchObject({ dosingInstructions: { quantity: 360 } })
  })

  it.each([
    ['60 tablets', 60, 2, null],
    ['half a bottle', 0.5, 0.5, null],
    ['60 tablets from midnight on', 60, 2, DateUtil.subtractDays(DateUtil.today(), 1)],
  ])(
    'of %s, only what is for the days before a later stop or change is handed out again',
    async (...[, all, until, scheduledDate]) => {
      // The instructions are taken out so that only their quantity is replaced. One tablet twice a
      // day for 30 days makes the 60 of the first case.
      const { dosingInstructions, ...month } = drug(CETIRIZINE, 30, { timesADay: 2 })
      await givenYesterday({ ...month, scheduledDate, dosingInstructions: { ...dosingInstructions, quantity: all } })
      const { actions, entry } = doctor.board
      await doctor.stop('Cetirizine')
      const inDays = (days: number) => DateUtil.addDays(DateUtil.today(), days)
      // One day is left before the stop. Of 60 tablets that needs 1 × 2 = 2, while the half bottle
      // stays at 0.5.
      actions.setStopDay(doctor.saved('Cetirizine'), DateUtil.getDateWithoutTime(inDays(1)))
      actions.revise(doctor.saved('Amlodipine'))
      entry.form.startOn(inDays(4))
      entry.form.setNumber('dose', 2)
      entry.add()
      expect(await savedOf('Cetirizine')).toMatchObject({ duration: 1, dosingInstructions: { quantity: until } })
      const { encounterUuid } = doctor.consultation
      const amlodipine = ordersAt(doctor.device.server, PATIENT).filter(
        order => nameOf(order).startsWith('Amlodipine') && order.encounterUuid === encounterUuid,
      )
      // A revision that begins later leaves two orders in this encounter, one for the days before
      // the change and one for the new dose.
      expect(amlodipine.map(order => order.dosingInstructions?.quantity)).toEqual([6, 120])
    },
  )

  it('a dose that is entered takes the place of the one that another program wrote', async () => {
    const dosingInstructions = { administrationInstructions: '{"dose":"2","doseUnits":"Drop(s)"}' }
    await givenYesterday({ ...drug(CETIRIZINE, 5), dosingInstructions })
    const { entry } = doctor.board
    entry.revise(doctor.saved('Cetirizine'))
    entry.form.setFrequency('Once a day')
    entry.form.set('route', 'Topical')
    // The written dose doesn't count as one in the form, so a number has to be entered before the
    // line can be added.
    expect(entry.form.firstFault).toBe('dose')
    entry.form.setNumber('dose', 1)
    entry.add()
    // The emptied instructions matter as much as the number: a dose left in them would contradict
    // the new one.
    expect((await savedOf('Cetirizine'))?.dosingInstructions).toMatchObject({
      dose: 1,
      administrationInstructions: '{}',
    })
  })

  it.each([
    ['revised', () => doctor.revise('Albendazole', 2), ['Albendazole: 2 Tablet(s) Immediately for 1 Day(s)']],
    ['stopped', () => doctor.stop('Albendazole'), []],
  ])('a line of an order set that names only a substance can be %s', async (_, change, standing) => {
    const { orderSets } = doctor.board
    await orderSets.getFilteredOrderSets('pregnancy')
    // Adds every set that the search finds; Albendazole comes in as a line of one of them.
    for (const set of orderSets.search?.value ?? []) await orderSets.addOrderSet(set)
    await doctor.save()
    // The order is known by its concept, so the revision and the stop have to find it without a
    // drug.
    expect(doctor.saved('Albendazole')).toMatchObject({ concept: conceptOf('Albendazole') })
    vi.setSystemTime(minute(1))
    await change()
    await savedOf('Albendazole')
    // The colon leaves out stops, which are listed by name alone, and the ending leaves out orders
    // that are over.
    const taken = doctor.atServer().filter(order => /Albendazole:/.test(order) && !order.endsWith('(ended)'))
    // Takes off the leading word, the action, so that only the drug and its dose are compared.
    expect(taken.map(order => order.replace(/^\w+ /, ''))).toEqual(standing)
  })
})
