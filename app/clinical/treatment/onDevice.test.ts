import { beforeEach, describe, expect, it, vi } from 'vitest'
import { conceptUuid } from '../../../sandbox/server/hospital/dictionary'
import { platforms } from '../../../tests/device/testDevice'
import { nameOf, ordersAt } from '../../../tests/treatment/records'
import { prescribedLines } from '../../common/displayControls/treatment/drugLines'
import { replacementOf, stopOf } from '../../common/domain/merge/drugs/drugOrderChanges'
import type { DrugOrderViewModel as Line } from '../../common/domain/orders/drugs/drugOrderViewModel'
import { isRunning } from '../../common/domain/orders/drugs/savedOrders'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { CONFLICTING_DRUGS } from '../../common/util/constants/constants'
import { DateUtil, type DateValue } from '../../common/util/dates/dateUtil'
import { generateUuid } from '../../common/util/uuid'
import { isRefused } from './history/objections'
import { aPrescriber, LONG_TERM, namesOf, PATIENT, Prescriber } from './testTreatment'

const byStart = (one: Line, next: Line) => Number(one.effectiveStartDate) - Number(next.effectiveStartDate)

describe.each(platforms)('prescribing on %s', platform => {
  let doctor: Prescriber
  beforeEach(async () => {
    doctor = await aPrescriber(platform)
  })

  async function expectAtServer(...orders: string[]) {
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(doctor.atServer()).toEqual(orders)
    expect(await doctor.page.eventQueue.isEmpty()).toBe(true)
  }

  const runningAtServer = () =>
    ordersAt(doctor.device.server, PATIENT)
      .filter(order => isRunning(order, DateUtil.now()))
      .map(order => nameOf(order).split(' ')[0])

  function saveAtServer(username: string, order: DrugOrderRecord, encounterUuid = generateUuid()) {
    const { hospital } = doctor.device.server
    const account = hospital.accounts.find(each => each.username === username)
    const drugOrders = [{ ...order, dateActivated: null }]
    if (account) hospital.saveEncounter({ encounterUuid, patientUuid: PATIENT, drugOrders }, account)
  }

  /** Prescribed in this encounter, which the server has. */
  async function sentTea() {
    await doctor.add('"Tea"')
    await doctor.save()
    await doctor.device.synchronise()
    return (await doctor.reload()).saved('Tea')
  }

  /** A colleague stops the drug on this device, and the doctor prescribes it again before the stop is sent. */
  async function expectGivenAgain(drug: string, dose: number, waiting?: string) {
    if (waiting) await doctor.add(waiting)
    await doctor.save()
    await doctor.device.logIn('nurse')
    await (await doctor.reload()).stop(drug)
    await doctor.save()
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
    await doctor.device.logIn('doctor')
    await (await doctor.reload()).add(`"${drug}"`, { dose })
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    // The server takes it after the stop, which may only come with the first run.
    await doctor.device.synchronise()
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(runningAtServer().filter(name => name === drug)).toHaveLength(1)
    expect(doctor.atServer()).toContain(`NEW ${drug}: ${dose} Tablet(s) Twice a day for 5 Day(s)`)
  }

  it('knows what is taken, sent or not, on every tab', async () => {
    doctor.device.loseServer()
    await doctor.add('"Tea"')
    await doctor.add('"Honey"')
    await doctor.stop('Doxycycline')
    doctor.revise('Metformin', 2)
    await doctor.save()
    await doctor.reload()
    await doctor.add('"Tea"')
    const tea = doctor.board.entry.alreadyActiveSimilarOrder
    expect(DateUtil.diffInDaysRegardlessOfTime(tea?.effectiveStartDate, tea?.effectiveStopDate)).toBe(5)
    const { history } = await doctor.open(LONG_TERM)
    expect([history?.visits.state, history?.orderAttributes]).toEqual(['notOnDevice', []])
    expect(namesOf(doctor.recent.filter(({ isNotSent }) => isNotSent)).sort()).toEqual(['Honey', 'Metformin', 'Tea'])
    expect(namesOf(doctor.recent.filter(({ isNotSent }) => !isNotSent)).sort()).toEqual([
      'Amlodipine',
      'Atenolol',
      'Omeprazole',
    ])
  })

  it.each(['never', 'under the open tab', 'before the tab is opened again'])(
    'corrects and withdraws what it has just saved, with a push %s',
    async push => {
      await doctor.add('"Tea"')
      await doctor.add('"Honey"')
      doctor.revise('Metformin', 2)
      doctor.revise('Doxycycline', 2)
      await doctor.save()
      doctor.revise('Tea', 3)
      doctor.revise('Metformin', 3)
      await doctor.stop('Honey')
      await doctor.stop('Doxycycline')
      if (push !== 'never') await doctor.device.synchronise()
      if (push.startsWith('before')) await doctor.open()
      expect(namesOf(doctor.recent).filter(name => name === 'Honey')).toHaveLength(1)
      expect(await doctor.save()).toBe(true)
      expect(namesOf(doctor.recent).sort()).toEqual(['Amlodipine', 'Atenolol', 'Metformin', 'Omeprazole', 'Tea'])
      const metformin = 'REVISE Metformin 500 mg Tablet: 3 Tablet(s) Twice a day for 30 Day(s)'
      expect(await doctor.device.synchronise()).toBe('succeeded')
      expect(doctor.atServer().filter(order => !order.endsWith('(ended)'))).toEqual(
        push === 'never'
          ? ['DISCONTINUE Doxycycline 100 mg Capsule', 'NEW Tea: 3 Tablet(s) Twice a day for 5 Day(s)', metformin]
          : [
              'DISCONTINUE Doxycycline 100 mg Capsule',
              'DISCONTINUE Honey',
              metformin,
              'REVISE Tea: 3 Tablet(s) Twice a day for 5 Day(s)',
            ],
      )
      expect(await doctor.page.eventQueue.isEmpty()).toBe(true)
    },
  )

  it('corrects one step of a tapering dose and leaves the other', async () => {
    await doctor.add('"Tea"', { dose: 2 })
    await doctor.add('"Tea"', { start: DateUtil.addDays(DateUtil.today(), 5) })
    await doctor.save()
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
    doctor.revise('Tea', 3)
    expect(await doctor.save()).toBe(true)
    await expectAtServer(
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      'NEW Tea: 3 Tablet(s) Twice a day for 5 Day(s)',
    )
  })

  it('keeps an unsent order that is stopped from tomorrow on, until then, also when that is said twice', async () => {
    const tomorrow = DateUtil.addDays(DateUtil.today(), 1)
    await doctor.add('"Tea"')
    await doctor.save()
    for (const drug of ['Tea', 'Metformin', 'Tea', 'Metformin']) {
      await doctor.stop(drug)
      doctor.board.actions.setStopDay(doctor.saved(drug), DateUtil.getDateWithoutTime(tomorrow))
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    }
    await expectAtServer(
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      'REVISE Metformin 500 mg Tablet: 1 Tablet(s) Twice a day for 1 Day(s)',
    )
    expect((await doctor.reload()).saved('Tea').effectiveStopDate).toEqual(DateUtil.subtractSeconds(tomorrow, 1))
  })

  it.each([
    ['Year(s)', 365, 365 * 24],
    ['Hour(s)', 1 / 24, 1],
  ])("ends an order by the hospital's own unit %s, before and after its push", async (name, factor, hours) => {
    await doctor.open('allMedicines', { durationUnits: [{ name, factor }] })
    await doctor.enter('"Tea"', { days: 1 })
    doctor.board.entry.form.setDurationUnit(name)
    doctor.board.entry.add()
    await doctor.save()
    const hoursTaken = async () => {
      const { effectiveStartDate, effectiveStopDate } = (await doctor.reload()).saved('Tea')
      return Math.round(DateUtil.diffInSeconds(effectiveStopDate, effectiveStartDate) / 3600)
    }
    expect(await hoursTaken()).toBe(hours)
    await doctor.device.synchronise()
    expect(await hoursTaken()).toBe(hours)
  })

  async function prescribeYesterday(...drugs: readonly string[]) {
    doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
    await doctor.reload()
    for (const drug of drugs) await doctor.add(drug)
    await doctor.save()
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
    await doctor.reload()
  }

  it('cannot revise an unsent order of an earlier encounter, but refill it', async () => {
    await prescribeYesterday('"Tea"')
    const { actions, entry } = doctor.board
    await doctor.add('"Tea"', { dose: 2 })
    expect([actions.canRevise(doctor.saved('Tea')), entry.canReviseConflictingDrug]).toEqual([false, false])
    entry.refillConflictingDrug()
    await doctor.save()
    await expectAtServer(
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      'NEW Tea: 2 Tablet(s) Twice a day for 5 Day(s)',
    )
  })

  it("puts yesterday's refill off behind new instructions, also when it has been sent under the open tab", async () => {
    doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
    await (await doctor.reload()).add('"Tea"')
    await doctor.save()
    doctor.board.actions.refill(doctor.saved('Tea'))
    await doctor.save()
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
    doctor.board.actions.revise((await doctor.reload()).saved('Tea'))
    doctor.board.entry.form.set('additionalInstructions', 'With honey')
    doctor.board.entry.add()
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(await doctor.device.synchronise()).toBe('succeeded')
    const [first, next] = (await doctor.reload()).board.tab.saved
      .filter(line => line.getDisplayName() === 'Tea')
      .map(line => [line.effectiveStartDate, line.effectiveStopDate].map(Number))
      .sort(([one = 0], [other = 0]) => one - other)
    expect(next?.[0]).toBe(Number(first?.[1]) + 1000)
  })

  it('stops an unsent order of an earlier encounter there, and keeps the day for which it was taken', async () => {
    await prescribeYesterday('"Tea"', '"Honey"')
    await doctor.stop('Tea')
    await doctor.add('"Milk"')
    expect(await doctor.save()).toBe(true)
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
    expect(namesOf((await doctor.reload()).board.tab.saved)).not.toContain('Tea')
    expect(await doctor.device.synchronise()).toBe('succeeded')
    const orders = doctor.device.server.hospital.encounters
      .of(PATIENT)
      .map(({ drugOrders = [] }) =>
        drugOrders.flatMap(({ drugNonCoded, effectiveStartDate, effectiveStopDate }) =>
          drugNonCoded
            ? `${drugNonCoded} ${DateUtil.diffInDaysRegardlessOfTime(effectiveStartDate as string, effectiveStopDate as string)}`
            : [],
        ),
      )
    expect(orders.filter(({ length }) => length > 0).map(names => names.sort())).toEqual([
      ['Milk 5'],
      ['Honey 5', 'Tea 1'],
    ])
  })

  it('begins no encounter of today by taking back a drug of yesterday alone', async () => {
    await prescribeYesterday('"Tea"')
    const { encounters } = doctor.device.server.hospital
    const known = encounters.of(PATIENT).length
    await doctor.stop('Tea')
    expect([await doctor.save(), doctor.errors, doctor.consultation.encounterUuid]).toEqual([true, [], null])
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(encounters.of(PATIENT)).toHaveLength(known + 1)
    await doctor.add('"Milk"')
    expect([await doctor.save(), await doctor.device.synchronise()]).toEqual([true, 'succeeded'])
    expect(encounters.of(PATIENT)).toHaveLength(known + 2)
  })

  it.each([
    { when: 'an hour later', seconds: 3600 },
    { when: 'on the next day', seconds: 86_400 },
    { when: 'from tomorrow on', seconds: 3600, isPutOff: true },
    { when: 'from tomorrow on, then at once', seconds: 3600, isPutOff: true, isHurried: true },
  ])('tells when and why an unsent drug was stopped: $when', async ({ seconds, isPutOff, isHurried }) => {
    const tomorrow = DateUtil.addDays(DateUtil.today(), 1)
    const findServer = doctor.device.loseServer()
    doctor.device.time = DateUtil.addSeconds(DateUtil.today(), 8 * 3600)
    await (await doctor.reload()).add('"Tea"')
    await doctor.save()
    const start = DateUtil.now()
    doctor.device.time = DateUtil.addSeconds(start, seconds)
    await (await doctor.reload()).stop('Tea')
    const { actions, tab } = doctor.board
    const [reason = null] = tab.config.stoppedOrderReasonConcepts ?? []
    await actions.setStopReason(doctor.saved('Tea'), reason)
    actions.setStopNotes(doctor.saved('Tea'), 'Rash')
    if (isPutOff) actions.setStopDay(doctor.saved('Tea'), DateUtil.getDateWithoutTime(tomorrow))
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    if (isHurried) {
      await doctor.stop('Tea')
      await doctor.save()
    }
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
    const shown = async () => {
      const { ofVisits } = await prescribedLines(doctor.page, PATIENT, 3)
      return ofVisits
        .filter(line => line.getDisplayName() === 'Tea')
        .map(line => [
          line.isDiscontinuedOrStopped(),
          line.orderReasonText,
          DateUtil.diffInSeconds(line.dateStopped, start),
          line.additionalInstructions,
        ])
    }
    const stop = isPutOff && !isHurried ? tomorrow : DateUtil.addSeconds(start, seconds)
    const expected = [[true, 'Rash', DateUtil.diffInSeconds(stop, start), undefined]]
    expect(await shown()).toEqual(expected)
    findServer()
    await expectAtServer('NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)')
    expect(await shown()).toEqual(expected)
    expect(runningAtServer()).not.toContain('Tea')
  })

  it('calls no order refused that follows one of yesterday, sent under the open tab and stopped there', async () => {
    await prescribeYesterday('"Tea"')
    await doctor.device.synchronise()
    await doctor.stop('Tea')
    expect(await doctor.save()).toBe(true)
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 5)
    await (await doctor.reload()).add('"Tea"', { dose: 2 })
    expect(await doctor.save()).toBe(true)
    expect(isRefused(doctor.saved('Tea'))).toBe(false)
    await doctor.device.synchronise()
    await expectAtServer(
      'DISCONTINUE Tea',
      'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s) (ended)',
      'NEW Tea: 2 Tablet(s) Twice a day for 5 Day(s)',
    )
  })

  it.each([
    {
      drug: 'Metformin',
      state: 'sent',
      left: ['DISCONTINUE Metformin 500 mg Tablet', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)'],
    },
    { drug: 'Tea', state: 'sent', left: ['DISCONTINUE Tea', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s) (ended)'] },
    { drug: 'Tea', state: 'not sent', left: [] },
    { drug: 'Tea', state: 'not sent', reason: 'Rash', left: ['NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)'] },
    {
      drug: 'Tea',
      state: 'sent in between',
      left: ['DISCONTINUE Tea', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s) (ended)'],
    },
  ])('refuses to revise $drug, $state, that was stopped in another window', async ({ drug, state, reason, left }) => {
    await doctor.add('"Tea"')
    await doctor.save()
    if (state === 'sent') await doctor.device.synchronise()
    await doctor.reload()
    if (state === 'sent in between') await doctor.device.synchronise()
    const other = await new Prescriber(doctor.device).reload()
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 60)
    await other.stop(drug)
    if (reason) other.board.actions.setStopNotes(other.saved(drug), reason)
    await other.save()
    doctor.revise(drug, 2)
    expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
    // A stop comes too late as well, and takes nothing back.
    for (const line of [...doctor.lines]) doctor.board.newOrders.remove(line)
    await doctor.stop(drug)
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    await expectAtServer(...left)
  })

  describe('beside another window that has moved the start of an unsent order', () => {
    beforeEach(async () => {
      await doctor.add('"Tea"')
      await doctor.save()
    })
    async function moveInOtherWindow() {
      const other = await new Prescriber(doctor.device).reload()
      const { actions, entry } = other.board
      actions.revise(other.saved('Tea'))
      entry.form.startOn(DateUtil.addDays(DateUtil.today(), 10))
      entry.add()
      expect(await other.save()).toBe(true)
      return other
    }

    it.each<[string, () => unknown, () => unknown]>([
      ['its stop', () => doctor.stop('Tea'), () => {}],
      ['its stop on a tab that is opened again', () => doctor.stop('Tea'), () => doctor.open()],
      ['its revision', () => doctor.revise('Tea', 2), () => {}],
    ])('refuses %s, and stops it once it has been seen', async (_, change, thereafter) => {
      await change()
      await moveInOtherWindow()
      await thereafter()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      await doctor.reload()
      await doctor.stop('Tea')
      expect(await doctor.save()).toBe(true)
      await expectAtServer()
    })

    it('refuses its stop also when a colleague has revised it since, of which the device knows only that it has ended', async () => {
      await doctor.stop('Tea')
      await moveInOtherWindow()
      doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
      await doctor.device.synchronise()
      const tea = ordersAt(doctor.device.server, PATIENT).find(order => nameOf(order) === 'Tea') ?? {}
      saveAtServer('nurse', replacementOf(tea, { ...tea, uuid: null, duration: 60 }))
      await doctor.page.offlinePush()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
    })

    it('takes the stop when that window has withdrawn the order since', async () => {
      await doctor.stop('Tea')
      const other = await moveInOtherWindow()
      await other.stop('Tea')
      await other.save()
      expect(await doctor.save()).toBe(true)
      await expectAtServer()
    })
  })

  describe('beside another window that has stopped a drug and prescribed it anew', () => {
    async function prescribesAnew(from?: Date) {
      const other = await new Prescriber(doctor.device).reload()
      await other.stop('Tea')
      if (from) other.board.actions.setStopDay(other.saved('Tea'), DateUtil.getDateWithoutTime(from))
      expect(await other.save()).toBe(true)
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 5)
      await (await other.reload()).add('"Tea"', { dose: 2, start: from && DateUtil.addSeconds(from, 1) })
      expect(await other.save()).toBe(true)
    }

    it.each<[string, () => Promise<unknown>]>([
      ['of this encounter', () => sentTea().then(() => prescribesAnew())],
      ['of yesterday', () => prescribeYesterday('"Tea"').then(() => prescribesAnew())],
      [
        'of yesterday, from tomorrow on',
        () => prescribeYesterday('"Tea"').then(() => prescribesAnew(DateUtil.addDays(DateUtil.today(), 1))),
      ],
      [
        'of yesterday, whose post was on its way',
        async () => {
          await prescribeYesterday('"Tea"')
          const { visits } = doctor.device.server.hospital
          for (const visit of visits.current()) visits.write({ ...visit, stopDatetime: visit.startDatetime })
          let answer = () => {}
          const until = new Promise<void>(done => (answer = done))
          doctor.device.server.faults.add({ request: 'POST *zanvikencounter', times: 1, until, afterStoring: true })
          const push = doctor.device.synchronise()
          await vi.waitUntil(() => doctor.atServer().length > 0, { interval: 5 })
          await prescribesAnew()
          answer()
          await push
        },
      ],
    ])('refuses the stop of the order %s', async (_, change) => {
      await change()
      await doctor.stop('Tea')
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      const { actions, tab } = (await doctor.reload()).board
      for (const line of tab.saved) if (namesOf([line])[0] === 'Tea') await actions.discontinue(line)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 2)
      expect([await doctor.device.synchronise(), runningAtServer()]).toEqual([
        'succeeded',
        expect.not.arrayContaining(['Tea']),
      ])
    })
  })

  it.each(['before', 'after'])(
    'stops a drug whose revision arrived without an answer, marked %s that',
    async marked => {
      doctor.revise('Metformin', 2)
      await doctor.save()
      if (marked === 'before') await doctor.stop('Metformin')
      doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
      await doctor.device.synchronise()
      if (marked === 'after') await (await doctor.reload()).stop('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer(
        'DISCONTINUE Metformin 500 mg Tablet',
        'REVISE Metformin 500 mg Tablet: 2 Tablet(s) Twice a day for 30 Day(s) (ended)',
      )
    },
  )

  it('stops a drug also on the day after its revision arrived without an answer', async () => {
    doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
    await doctor.reload()
    doctor.revise('Metformin', 2)
    await doctor.save()
    doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
    expect(await doctor.device.synchronise()).toBe('failed')
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
    await doctor.reload()
    expect(namesOf(doctor.recent.filter(isRefused))).toEqual([])
    await doctor.stop('Metformin')
    expect(await doctor.save()).toBe(true)
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(runningAtServer()).not.toContain('Metformin')
  })

  it.each([
    { how: 'stops', change: () => doctor.stop('Tea'), left: [] },
    { how: 'revises', change: async () => doctor.revise('Tea', 2), left: ['Tea'] },
  ])('$how a drug that an earlier version has stored without a name, when its answer was lost', async each => {
    await doctor.add('"Tea"')
    await doctor.save()
    const stored = await doctor.device.store.getEncounterByEncounterUuid(String(doctor.consultation.encounterUuid))
    const drugOrders = stored?.encounter.drugOrders?.map(({ dateActivated, localUuid, ...order }) => order)
    if (stored) await doctor.device.store.insertEncounterData({ ...stored.encounter, drugOrders })
    doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
    await doctor.device.synchronise()
    await doctor.reload()
    await each.change()
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
    expect(await doctor.device.synchronise()).toBe('succeeded')
    expect(runningAtServer().filter(name => name === 'Tea')).toEqual(each.left)
  })

  it('takes the stop of a drug that has run out under the open tab, and all that is saved with it', async () => {
    await doctor.add('"Tea"', { days: 1 })
    await doctor.save()
    await doctor.device.synchronise()
    await (await doctor.reload()).stop('Tea')
    await doctor.add('"Honey"')
    doctor.device.time = DateUtil.addDays(DateUtil.now(), 2)
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    await expectAtServer(
      'NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)',
      'NEW Tea: 1 Tablet(s) Twice a day for 1 Day(s)',
    )
  })

  describe('beside another device of the same doctor', () => {
    /** In the encounter of this device. */
    const otherDevice = (order: DrugOrderRecord) =>
      saveAtServer('doctor', order, doctor.consultation.encounterUuid ?? undefined)

    async function withdrawNextDay() {
      doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
      await doctor.reload()
      const unsent = doctor.recent.find(line => line.isNotSent)
      if (unsent) await doctor.board.actions.discontinue(unsent)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    }

    const unsentLine = (name: string) =>
      doctor.recent.find(line => line.isNotSent && namesOf([line])[0] === name) as Line
    const metformin = (dose: number) => `REVISE Metformin 500 mg Tablet: ${dose} Tablet(s) Twice a day for 60 Day(s)`
    const takeBack = (name: string) => doctor.board.actions.discontinue(unsentLine(name))
    const revision = {
      what: 'revision',
      theirs: (saved: DrugOrderRecord) => replacementOf(saved, { ...saved, uuid: null, duration: 60 }),
      mine: async () => doctor.revise('Metformin', 2),
    }
    const stop = { ...revision, what: 'stop', mine: () => doctor.stop('Metformin') }
    const prescription = {
      what: 'prescription',
      theirs: (saved: DrugOrderRecord): DrugOrderRecord => ({
        ...saved,
        uuid: null,
        action: 'NEW',
        concept: { uuid: conceptUuid('Other Medicine') },
        drug: null,
        drugNonCoded: 'Honey',
      }),
      mine: () => doctor.add('"Honey"'),
    }

    it.each([
      { ...revision, how: 'taken back', settle: () => takeBack('Metformin'), left: [metformin(1)] },
      {
        ...revision,
        how: 'made again',
        settle: async () => {
          await takeBack('Metformin')
          await doctor.save()
          doctor.revise('Metformin', 2)
        },
        left: [`${metformin(1)} (ended)`, metformin(2)],
      },
      {
        ...stop,
        how: 'made again',
        settle: () => doctor.stop('Metformin'),
        left: ['DISCONTINUE Metformin 500 mg Tablet', `${metformin(1)} (ended)`],
      },
      {
        ...stop,
        how: 'given up for another dose',
        settle: async () => doctor.revise('Metformin', 3),
        left: [`${metformin(1)} (ended)`, metformin(3)],
      },
      {
        ...prescription,
        how: 'taken back',
        settle: () => takeBack('Honey'),
        left: ['NEW Honey: 1 Tablet(s) Twice a day for 30 Day(s)'],
      },
    ])(
      'puts no $what in the place of what was sent from there, until it is $how',
      async ({ theirs, mine, settle, left }) => {
        await sentTea()
        const { savedOrder = {} } = doctor.saved('Metformin')
        await mine()
        await doctor.save()
        otherDevice(theirs(savedOrder))
        const atServer = doctor.atServer()
        for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
        expect(doctor.atServer()).toEqual(atServer)
        await doctor.reload()
        expect(doctor.board.tab.saved.filter(isRefused).concat(doctor.board.tab.refusedStops)).toHaveLength(1)
        await settle()
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        await expectAtServer(...['NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)', ...left].sort())
      },
    )

    it('puts no correction of an order whose answer was lost in the place of what that has made of it', async () => {
      await doctor.add('"Tea"')
      await doctor.save()
      doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
      await doctor.device.synchronise()
      doctor.revise('Tea', 2)
      await doctor.save()
      const tea = ordersAt(doctor.device.server, PATIENT).find(order => nameOf(order) === 'Tea') ?? {}
      otherDevice(replacementOf(tea, { ...tea, uuid: null, duration: 60, autoExpireDate: null }))
      const atServer = doctor.atServer()
      for (let run = 0; run < 3; run++) await doctor.device.synchronise()
      expect(doctor.atServer()).toEqual(atServer)
      expect((await doctor.reload()).board.tab.saved.filter(isRefused)).toHaveLength(1)
    })

    it.each(['revise', 'stop'])(
      'refuses to %s what has been revised there, and the tab has not shown yet',
      async what => {
        await sentTea()
        const { savedOrder = {} } = doctor.saved('Metformin')
        otherDevice(revision.theirs(savedOrder))
        await doctor.device.synchronise()
        if (what === 'stop') await doctor.stop('Metformin')
        else doctor.revise('Metformin', 2)
        expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      },
    )

    it('refuses to prescribe what has been given there, and the tab has not shown yet', async () => {
      await sentTea()
      otherDevice(prescription.theirs(doctor.saved('Metformin').savedOrder ?? {}))
      await doctor.device.synchronise()
      await doctor.add('"Honey"', { dose: 2 })
      expect([await doctor.save(), doctor.errors]).toEqual([false, [CONFLICTING_DRUGS]])
    })

    it('does not give a drug again that has been stopped there, until that is settled', async () => {
      await sentTea()
      const { savedOrder = {} } = doctor.saved('Metformin')
      doctor.revise('Metformin', 2)
      await doctor.add('"Honey"')
      await doctor.save()
      otherDevice(stopOf(savedOrder, { dateStopped: DateUtil.now() }))
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
      expect(runningAtServer()).not.toContain('Metformin')
      await doctor.reload()
      await doctor.stop('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer(
        'DISCONTINUE Metformin 500 mg Tablet',
        'NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)',
        'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      )
    })

    it('does not take for settled, by a revision from there, the stop of a drug that a colleague has revised', async () => {
      await sentTea()
      const { savedOrder = {} } = doctor.saved('Metformin')
      const metforminAtServer = () =>
        ordersAt(doctor.device.server, PATIENT).findLast(
          order => nameOf(order).startsWith('Metformin') && isRunning(order, DateUtil.now()),
        ) ?? {}
      saveAtServer('nurse', replacementOf(savedOrder, { ...savedOrder, uuid: null, duration: 60 }))
      const hers = metforminAtServer()
      otherDevice(replacementOf(hers, { ...hers, uuid: null, duration: 90 }))
      await doctor.stop('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      for (let run = 0; run < 4; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await (await doctor.reload()).stop('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await doctor.device.synchronise()
      expect([await doctor.device.synchronise(), runningAtServer()]).toEqual([
        'succeeded',
        expect.not.arrayContaining(['Metformin']),
      ])
    })

    it.each([
      { how: 'stops', decide: () => doctor.stop('Tea'), left: [] },
      { how: 'revises', decide: async () => doctor.revise('Tea', 2), left: ['Tea'] },
    ])('$how what that has made of a drug whose first stop came too late', async ({ decide, left }) => {
      await doctor.add('"Tea"')
      await doctor.save()
      const loseAnswer = () => {
        doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
        return doctor.device.synchronise()
      }
      const teaAtServer = () =>
        ordersAt(doctor.device.server, PATIENT).find(
          order => nameOf(order) === 'Tea' && isRunning(order, DateUtil.now()),
        ) ?? {}
      const revised = (order: DrugOrderRecord, duration: number) =>
        replacementOf(order, { ...order, uuid: null, duration, autoExpireDate: null })
      await loseAnswer()
      await doctor.stop('Tea')
      await doctor.save()
      saveAtServer('nurse', revised(teaAtServer(), 60))
      await loseAnswer()
      otherDevice(revised(teaAtServer(), 90))
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await doctor.reload()
      await decide()
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
      await doctor.device.synchronise()
      expect(await doctor.device.synchronise()).toBe('succeeded')
      expect(runningAtServer().filter(name => name === 'Tea')).toEqual(left)
    })

    it('withdraws on a later day the revision of what was stopped there, though a colleague has prescribed it again', async () => {
      doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
      await doctor.reload()
      const { savedOrder = {} } = await sentTea()
      doctor.revise('Tea', 2)
      await doctor.save()
      otherDevice(stopOf(savedOrder, { dateStopped: DateUtil.now() }))
      const scheduledDate = DateUtil.addSeconds(DateUtil.now(), 60)
      saveAtServer('nurse', { ...savedOrder, uuid: null, action: 'NEW', scheduledDate, autoExpireDate: null })
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await withdrawNextDay()
      expect([await doctor.device.synchronise(), await doctor.page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
    })

    it.each([
      { how: 'as it was, beside an order that is still to be sent', dose: 1, waiting: '"Honey"' },
      { how: 'with another dose', dose: 2 },
    ])('prescribes $how what that has given and a colleague has stopped on this device', async ({ dose, waiting }) => {
      const { savedOrder } = await sentTea()
      otherDevice({ ...savedOrder, uuid: null, localUuid: undefined, drugNonCoded: 'Milk' })
      await doctor.device.synchronise()
      await doctor.reload()
      await expectGivenAgain('Milk', dose, waiting)
    })

    it('withdraws on a later day what clashes with a prescription from there', async () => {
      await prescribeYesterday('"Honey"')
      doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
      await doctor.device.synchronise()
      await (await doctor.reload()).add('"Tea"')
      await doctor.save()
      const { savedOrder = {} } = doctor.saved('Tea')
      otherDevice({ ...savedOrder, scheduledDate: DateUtil.subtractDays(DateUtil.now(), 1) })
      for (let run = 0; run < 2; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await withdrawNextDay()
      await expectAtServer(
        'NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)',
        'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)',
      )
    })
  })

  it.each([
    { how: 'as it was', dose: 1 },
    { how: 'with another dose', dose: 2 },
    { how: 'as it was, in an encounter that was still to be sent', dose: 1, waiting: '"Honey"' },
  ])('prescribes $how what a colleague has just stopped on this device', async ({ dose, waiting }) => {
    await sentTea()
    await expectGivenAgain('Tea', dose, waiting)
  })

  it('takes a drug that was prescribed again after a lost answer for an order of its own, which can be revised', async () => {
    await doctor.add('"Tea"')
    await doctor.save()
    doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
    await doctor.device.synchronise()
    await (await doctor.reload()).stop('Tea')
    await doctor.save()
    await (await doctor.reload()).add('"Tea"')
    await doctor.save()
    await doctor.device.synchronise()
    doctor.revise('Tea', 2)
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
  })

  describe('beside a colleague at the server', () => {
    /** In an encounter of her own, while the doctor's tab stays open. */
    function colleague(
      order: (saved: DrugOrderRecord) => DrugOrderRecord,
      saved: Pick<Line, 'savedOrder'> = doctor.saved('Metformin'),
    ) {
      saveAtServer('nurse', order(saved.savedOrder ?? {}))
    }
    const stops = (order: DrugOrderRecord) => stopOf(order, { dateStopped: DateUtil.now() })
    const revises = (order: DrugOrderRecord) => replacementOf(order, { ...order, uuid: null, duration: 60 })

    it('refuses a save that the server would refuse for ever, and keeps the entries', async () => {
      const attempts = [
        [
          () => ({ drugNonCoded: 'Tea', durationUnits: 'Day(s)', concept: doctor.lines[0]?.concept }),
          () => doctor.add('"Tea"'),
        ],
        [revises, () => doctor.stop('Metformin')],
        [stops, () => doctor.revise('Metformin', 2)],
      ] as const
      const errors = []
      for (const [order, attempt] of attempts) {
        await attempt()
        colleague(order)
        await doctor.device.synchronise()
        expect([await doctor.save(), doctor.consultation.isEdited]).toEqual([false, true])
        errors.push(...doctor.errors)
        await doctor.reload()
      }
      expect(errors).toEqual([
        CONFLICTING_DRUGS,
        'MEDICATION_CHANGED_MEANWHILE_KEY',
        'MEDICATION_CHANGED_MEANWHILE_KEY',
      ])
      expect(await doctor.page.eventQueue.isEmpty()).toBe(true)
    })

    it('does not drop the stop of a drug that she has revised, when the tab has been opened again since', async () => {
      await doctor.stop('Metformin')
      colleague(revises)
      await doctor.device.synchronise()
      const { actions } = await doctor.open()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      for (const marked of doctor.consultation.discontinuedDrugs) actions.undoDiscontinue(marked)
      await doctor.stop('Metformin')
      await doctor.save()
      await expectAtServer(
        'DISCONTINUE Metformin 500 mg Tablet',
        'REVISE Metformin 500 mg Tablet: 1 Tablet(s) Twice a day for 60 Day(s) (ended)',
      )
    })

    it.each(['before', 'after'])(
      "nor that of the encounter's own order, which the tab has read %s its push",
      async read => {
        await doctor.add('"Tea"')
        await doctor.save()
        await doctor.device.synchronise()
        if (read === 'after') await doctor.open()
        await doctor.stop('Tea')
        colleague(revises, (await new Prescriber(doctor.device).reload()).saved('Tea'))
        await doctor.device.synchronise()
        expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
        for (const marked of doctor.consultation.discontinuedDrugs) doctor.board.actions.undoDiscontinue(marked)
        await doctor.open()
        await doctor.stop('Tea')
        expect(await doctor.save()).toBe(true)
        await doctor.device.synchronise()
        expect(doctor.atServer().filter(order => !order.endsWith('(ended)'))).toEqual(['DISCONTINUE Tea'])
      },
    )

    it("stores nothing of a save whose stop of yesterday's order comes too late", async () => {
      await prescribeYesterday('"Tea"')
      await doctor.stop('Tea')
      await doctor.add('"Milk"')
      await doctor.device.synchronise()
      colleague(revises, (await new Prescriber(doctor.device).reload()).saved('Tea'))
      await doctor.device.synchronise()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      expect(await doctor.page.eventQueue.isEmpty()).toBe(true)
    })

    const prescribesTea = (order: DrugOrderRecord): DrugOrderRecord => {
      const concept = { uuid: conceptUuid('Other Medicine') }
      return { ...order, uuid: null, drug: null, drugNonCoded: 'Tea', concept, action: 'NEW' }
    }
    const withdraw = (name: string) =>
      doctor.board.actions.discontinue(
        doctor.recent.find(line => line.isNotSent && namesOf([line])[0] === name) as Line,
      )
    const ofHers = (days: number) => `: 1 Tablet(s) Twice a day for ${days} Day(s)`

    it.each([
      {
        what: 'prescription',
        order: prescribesTea,
        prescribe: () => doctor.add('"Tea"'),
        settle: () => withdraw('Tea'),
        left: [`NEW Tea${ofHers(30)}`],
      },
      {
        what: 'revision',
        order: revises,
        prescribe: async () => doctor.revise('Metformin', 2),
        settle: () => withdraw('Metformin'),
        left: [`REVISE Metformin 500 mg Tablet${ofHers(60)}`],
      },
      {
        what: 'stop',
        order: revises,
        prescribe: () => doctor.stop('Metformin'),
        settle: () => doctor.stop('Metformin'),
        left: ['DISCONTINUE Metformin 500 mg Tablet', `REVISE Metformin 500 mg Tablet${ofHers(60)} (ended)`],
      },
    ])(
      'sends all but the $what that clashes with an order of hers, and the rest once that is settled',
      async ({ order, prescribe, settle, left }) => {
        colleague(order)
        await prescribe()
        await doctor.add('"Honey"')
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        const { journal } = doctor.device.server
        const posts = []
        for (let run = 0; run < 3; run++) {
          journal.clear()
          expect(await doctor.device.synchronise()).toBe('failed')
          posts.push(journal.sentTo('zanvikencounter').length)
        }
        // All, and each drug by itself. Later runs only ask whether the server takes the order by now.
        expect(posts).toEqual([3, 1, 1])
        expect(doctor.atServer()).toContain('NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)')

        await doctor.reload()
        await settle()
        expect(await doctor.save()).toBe(true)
        await doctor.device.synchronise()
        await expectAtServer(...[...left, 'NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)'].sort())
      },
    )

    it('gives a prescription that clashes with an order of hers once the doctor has stopped hers', async () => {
      colleague(prescribesTea)
      await doctor.add('"Tea"', { dose: 2 })
      expect(await doctor.save()).toBe(true)
      expect(await doctor.device.synchronise()).toBe('failed')
      const hers = (await doctor.reload()).board.tab.saved.find(line => line.uuid && namesOf([line])[0] === 'Tea')
      await doctor.board.actions.discontinue(hers as Line)
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 5)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await doctor.device.synchronise()
      await expectAtServer(
        'DISCONTINUE Tea',
        `NEW Tea${ofHers(30)} (ended)`,
        'NEW Tea: 2 Tablet(s) Twice a day for 5 Day(s)',
      )
    })

    it.each([
      {
        what: 'stop',
        change: () => doctor.stop('Tea'),
        order: revises,
        settle: () => doctor.stop('Tea'),
        left: [`REVISE Tea${ofHers(60)} (ended)`],
      },
      {
        what: 'revision',
        change: async () => doctor.revise('Tea', 2),
        order: stops,
        settle: () => withdraw('Tea'),
        left: [],
      },
    ])(
      "keeps the $what of the encounter's own order that she has changed meanwhile, until it is settled",
      async ({ change, order, settle, left }) => {
        const tea = await sentTea()
        await change()
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        colleague(order, tea)
        for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
        await doctor.reload()
        await settle()
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        await doctor.device.synchronise()
        await expectAtServer('DISCONTINUE Tea', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s) (ended)', ...left)
      },
    )

    it("keeps the stop of the encounter's own order that has ended, until it knows how", async () => {
      await doctor.add('"Tea"')
      await doctor.save()
      doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
      await doctor.device.synchronise()
      colleague(revises, { savedOrder: ordersAt(doctor.device.server, PATIENT).find(order => nameOf(order) === 'Tea') })
      await doctor.page.offlinePush()
      await doctor.stop('Tea')
      expect(await doctor.save()).toBe(true)
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await (await doctor.reload()).stop('Tea')
      expect(await doctor.save()).toBe(true)
      await doctor.device.synchronise()
      expect([await doctor.device.synchronise(), runningAtServer()]).toEqual([
        'succeeded',
        expect.not.arrayContaining(['Tea']),
      ])
    })

    it.each([
      [0, 2],
      [1, 1],
      [1, 2],
    ])(
      'gives no prescription again that she has stopped, when its answer was lost and the doctor gives from day %s on %s tablet(s)',
      async (days, dose) => {
        await doctor.add('"Tea"')
        await doctor.save()
        doctor.device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1, afterStoring: true })
        await doctor.device.synchronise()
        colleague(stops, { savedOrder: ordersAt(doctor.device.server, PATIENT).find(order => nameOf(order) === 'Tea') })
        const { actions, entry } = doctor.board
        actions.revise(doctor.saved('Tea'))
        entry.form.setNumber('dose', dose)
        if (days) entry.form.startOn(DateUtil.addDays(DateUtil.today(), days))
        entry.add()
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
        expect(runningAtServer()).not.toContain('Tea')
        await doctor.reload()
        // The dose of today takes the one of tomorrow along.
        const [first] = doctor.recent.filter(line => line.isNotSent).sort(byStart)
        await doctor.board.actions.discontinue(first as Line)
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        await expectAtServer('DISCONTINUE Tea', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s) (ended)')
      },
    )

    it('keeps the stop of a drug whose refused revision it takes back, until it knows what she has made of the drug', async () => {
      const tea = await sentTea()
      doctor.revise('Tea', 2)
      await doctor.save()
      colleague(revises, tea)
      // From the second try on, the device has read that its own order has ended.
      for (let run = 0; run < 2; run++) expect(await doctor.page.offlinePush()).toBe('failed')
      await (await doctor.reload()).stop('Tea')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
    })

    it('refuses to stop an unsent prescription alone, when she has given the drug too and the tab has not shown that', async () => {
      await doctor.add('"Tea"')
      await doctor.save()
      await doctor.stop('Tea')
      colleague(prescribesTea)
      await doctor.device.synchronise()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      const { actions, tab } = (await doctor.reload()).board
      for (const line of tab.saved) if (namesOf([line])[0] === 'Tea') await actions.discontinue(line)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer('DISCONTINUE Tea', `NEW Tea${ofHers(30)} (ended)`)
    })

    it('does not take the stop of a drug that she has revised for the withdrawal of a revision from another window', async () => {
      await sentTea()
      const other = await new Prescriber(doctor.device).reload()
      await other.stop('Metformin')
      colleague(revises)
      doctor.revise('Metformin', 2)
      await doctor.save()
      expect(await doctor.device.synchronise()).toBe('failed')
      expect([await other.save(), other.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
    })

    it('refuses to stop a drug that she has refilled in between, and stops both once the doctor has seen that', async () => {
      await doctor.stop('Metformin')
      colleague(({ effectiveStopDate, ...order }) => {
        const scheduledDate = DateUtil.addSeconds(effectiveStopDate as DateValue, 1)
        return { ...order, uuid: null, action: 'NEW', scheduledDate, autoExpireDate: null, dateActivated: null }
      })
      await doctor.device.synchronise()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      await doctor.reload()
      await doctor.stop('Metformin')
      expect([await doctor.save(), await doctor.device.synchronise()]).toEqual([true, 'succeeded'])
      expect(runningAtServer()).not.toContain('Metformin')
    })

    it('refuses to revise what she has stopped in between', async () => {
      const tea = await sentTea()
      doctor.revise('Tea', 2)
      colleague(stops, tea)
      await doctor.device.synchronise()
      expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
    })

    async function stopInVain() {
      colleague(revises)
      await doctor.stop('Metformin')
      await doctor.save()
      for (let run = 0; run < 2; run++) expect(await doctor.device.synchronise()).toBe('failed')
    }

    it.each([0, 1])('forgets a refused stop when the doctor goes on with the drug %i days later', async days => {
      await stopInVain()
      doctor.device.time = DateUtil.addDays(DateUtil.now(), days)
      await doctor.reload()
      expect(namesOf(doctor.board.tab.refusedStops)).toEqual(['Metformin'])
      doctor.revise('Metformin', 2)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer(
        `REVISE Metformin 500 mg Tablet${ofHers(60)} (ended)`,
        'REVISE Metformin 500 mg Tablet: 2 Tablet(s) Twice a day for 60 Day(s)',
      )
    })

    it('forgets a refused stop when the doctor refills what she has given instead', async () => {
      await stopInVain()
      await doctor.reload()
      const { actions, history } = doctor.board
      expect(namesOf(history?.refillable ?? []).sort()).toEqual(['Amlodipine', 'Doxycycline', 'Omeprazole'])
      actions.refill(doctor.saved('Metformin'))
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer(`NEW Metformin 500 mg Tablet${ofHers(60)}`, `REVISE Metformin 500 mg Tablet${ofHers(60)}`)
    })

    it('keeps a refused stop when the doctor withdraws what she was to take later', async () => {
      await stopInVain()
      await doctor.reload()
      await doctor.add('Metformin', { start: DateUtil.addDays(DateUtil.today(), 100) })
      await doctor.save()
      for (const order of doctor.board.tab.saved) if (order.isNotSent) await doctor.board.actions.discontinue(order)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      expect(namesOf(doctor.board.tab.refusedStops)).toEqual(['Metformin'])
    })

    it('keeps a refused stop when the doctor only takes back what she has prescribed instead', async () => {
      const metformin = doctor.saved('Metformin')
      await doctor.stop('Metformin')
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 5)
      await doctor.save()
      colleague(revises, metformin)
      await doctor.add('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      for (let run = 0; run < 2; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await doctor.reload()
      await withdraw('Metformin')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      expect(namesOf(doctor.board.tab.refusedStops)).toEqual(['Metformin'])
    })

    it.each([
      { lost: 'clashing drug', answered: 1 },
      { lost: 'other drug', answered: 2 },
    ])('sends what does not clash once, though the answer to the $lost is lost', async ({ answered }) => {
      colleague(prescribesTea)
      for (const drug of ['"Tea"', '"Honey"']) await doctor.add(drug)
      await doctor.save()
      const { faults, journal } = doctor.device.server
      journal.clear()
      const request = 'POST *zanvikencounter'
      faults.add({ request, times: answered })
      faults.add({ request, cut: true, times: 1, afterStoring: true })
      await doctor.device.synchronise()
      expect(journal.sentTo('zanvikencounter')).toHaveLength(answered + 1)
      await doctor.device.synchronise()
      await doctor.reload()
      await withdraw('Tea')
      await doctor.save()
      await expectAtServer('NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)', `NEW Tea${ofHers(30)}`)
    })

    it('withdraws a clashing order on a later day too, when it could only be sent as taken for some days', async () => {
      const scheduledDate = DateUtil.subtractDays(DateUtil.now(), 2)
      colleague(order => ({ ...prescribesTea(order), scheduledDate }))
      await prescribeYesterday('"Tea"', '"Honey"')
      for (let run = 0; run < 2; run++) expect(await doctor.device.synchronise()).toBe('failed')
      await doctor.reload()
      await withdraw('Tea')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer('NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)', `NEW Tea${ofHers(30)}`)
    })

    describe('who has stopped a drug and prescribed it again', () => {
      let metformin: Line
      beforeEach(() => {
        metformin = doctor.saved('Metformin')
      })
      function prescribesAgain() {
        colleague(stops, metformin)
        const anew = { uuid: null, scheduledDate: DateUtil.addSeconds(DateUtil.now(), 1), autoExpireDate: null }
        colleague(order => ({ ...order, ...anew, action: 'NEW' }), metformin)
      }

      it.each([
        { way: 'stopping it', settle: () => doctor.stop('Metformin'), left: [] },
        { way: 'going on with it', settle: async () => doctor.revise('Metformin', 1), left: ['Metformin'] },
      ])('keeps the stop of it until that is settled by $way', async ({ settle, left }) => {
        await doctor.stop('Metformin')
        await doctor.save()
        prescribesAgain()
        for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
        await doctor.reload()
        await settle()
        expect([await doctor.save(), doctor.errors]).toEqual([true, []])
        await doctor.device.synchronise()
        expect([await doctor.device.synchronise(), await doctor.page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
        expect(runningAtServer().filter(name => name === 'Metformin')).toEqual(left)
      })

      it('refuses the stop of it that comes too late', async () => {
        await doctor.stop('Metformin')
        prescribesAgain()
        await doctor.device.synchronise()
        expect([await doctor.save(), doctor.errors]).toEqual([false, ['MEDICATION_CHANGED_MEANWHILE_KEY']])
      })
    })

    it.each([
      { what: 'prescription', order: prescribesTea, prescribe: () => doctor.add('"Tea"') },
      { what: 'revision', order: revises, prescribe: async () => doctor.revise('Metformin', 2) },
      { what: 'revision of what she has stopped', order: stops, prescribe: async () => doctor.revise('Metformin', 2) },
      { what: 'stop', order: revises, prescribe: () => doctor.stop('Metformin') },
    ])('lists a refused $what also when its time is over, until it is withdrawn', async ({ order, prescribe }) => {
      colleague(order)
      await prescribe()
      await doctor.add('"Honey"')
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      for (let run = 0; run < 2; run++) expect(await doctor.device.synchronise()).toBe('failed')
      const kept = doctor.atServer()
      doctor.device.time = DateUtil.addDays(DateUtil.now(), 40)
      expect(await doctor.device.synchronise()).toBe('failed')
      await doctor.reload()
      const unsent = () => doctor.recent.filter(line => line.isNotSent)
      for (const line of unsent()) await doctor.board.actions.discontinue(line)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      expect(namesOf(unsent())).toEqual([])
      await expectAtServer(...kept)
    })

    it('sends nothing more of a prescription that the doctor has ended on a later day, when she gives the drug herself', async () => {
      await prescribeYesterday('"Tea"', '"Honey"')
      const scheduledDate = DateUtil.subtractDays(DateUtil.now(), 2)
      colleague(order => ({ ...prescribesTea(order), scheduledDate }))
      await doctor.stop('Tea')
      expect(await doctor.save()).toBe(true)
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
      expect(await doctor.device.synchronise()).toBe('failed')
      await expectAtServer('NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)', `NEW Tea${ofHers(30)}`)
    })

    it('does not give from tomorrow on what she has stopped since', async () => {
      const { actions, entry } = doctor.board
      actions.revise(doctor.saved('Metformin'))
      entry.form.setNumber('dose', 2)
      entry.form.startOn(DateUtil.addDays(DateUtil.today(), 1))
      entry.add()
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      colleague(stops)
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
      expect(doctor.atServer()).toEqual(['DISCONTINUE Metformin 500 mg Tablet'])
      // The days until the change are listed as refused, with the advice to stop them.
      await doctor.reload()
      const [days, next] = doctor.recent.filter(line => line.isNotSent).sort(byStart)
      expect([days, next].map(line => line && isRefused(line))).toEqual([true, true])
      await doctor.board.actions.discontinue(days as Line)
      expect([await doctor.save(), doctor.errors]).toEqual([true, []])
      await expectAtServer('DISCONTINUE Metformin 500 mg Tablet')
    })

    it('keeps a revision of what she has stopped also when its time is over', async () => {
      doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 3)
      await doctor.reload()
      await doctor.open('allMedicines', { durationUnits: [{ name: 'Hour(s)', factor: 1 / 24 }] })
      doctor.board.actions.revise(doctor.saved('Metformin'))
      doctor.board.entry.form.setDurationUnit('Hour(s)')
      doctor.board.entry.add()
      colleague(stops)
      expect(await doctor.save()).toBe(true)
      doctor.device.time = DateUtil.addDays(DateUtil.now(), 3)
      for (let run = 0; run < 3; run++) expect(await doctor.device.synchronise()).toBe('failed')
    })

    it('sends nothing more of a revision that the doctor has ended on a later day, when she has stopped the drug', async () => {
      doctor.device.time = DateUtil.subtractDays(DateUtil.now(), 1)
      await doctor.reload()
      doctor.revise('Metformin', 2)
      await doctor.save()
      colleague(stops)
      doctor.device.time = DateUtil.addDays(DateUtil.now(), 1)
      await (await doctor.reload()).stop('Metformin')
      expect(await doctor.save()).toBe(true)
      doctor.device.time = DateUtil.addSeconds(DateUtil.now(), 1)
      expect(await doctor.device.synchronise()).toBe('failed')
      await expectAtServer('DISCONTINUE Metformin 500 mg Tablet')
    })

    it('sends the rest of a consultation that stops a drug which she has stopped meanwhile', async () => {
      colleague(stops)
      await doctor.stop('Metformin')
      await doctor.add('"Tea"')
      await doctor.save()
      expect(await doctor.device.synchronise()).toBe('failed')
      expect(namesOf((await doctor.reload()).recent)).not.toContain('Metformin')
      await expectAtServer('DISCONTINUE Metformin 500 mg Tablet', 'NEW Tea: 1 Tablet(s) Twice a day for 5 Day(s)')
    })
  })
})
