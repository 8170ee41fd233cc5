import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { serverDate } from '../../../../sandbox/server/hospital/dates'
import { otherHabits as other, standardHabits as standard } from '../../../../sandbox/server/hospital/habits'
import type { TestPlatform } from '../../../../tests/device/testDevice'
import { dayByDay, type Taken, takenAtServer, takenByList } from '../../../../tests/treatment/days'
import { nameOf, ordersAt } from '../../../../tests/treatment/records'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { quantityOf } from '../../../common/domain/orders/drugs/lineArithmetic'
import type { DrugOrderRecord } from '../../../common/records/encounter'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { generateUuid } from '../../../common/util/uuid'
import { aPrescriber, PATIENT, type Prescriber } from '../testTreatment'

const { addDays, addSeconds } = DateUtil

/**
 * A patient has been given one cup of tea for ten days. On the fourth day, at noon, the doctor does what stands first,
 * saves at each semicolon, and the patient takes what stands last: so many days, and how many cups on each. Another drug
 * is named, and stands behind the tea. "1-0-2" is a dose for each part of the day, "back 2" enters data for two days ago,
 * "set" adds an order set with calcium for three months, and "fail" is a save that comes to nothing.
 */
const SCENES = `
revise 2, refill                                   | 3×1 20×2
refill, revise 2                                   | 3×1 20×2
revise 2, refill all                               | 3×1 20×2
revise 2; refill                                   | 3×1 20×2
refill                                             | 20×1
refill; refill all                                 | 20×1
refill; refill next                                | 30×1
refill; prescribe 2 behind                         | 20×1 10×2
revise 2, prescribe 3 behind                       | 3×1 10×2 10×3
refill; stop                                       | 3×1
refill; stop, undo next                            | 3×1 7×0 10×1
refill; stop, undo                                 | 20×1
refill; stop next                                  | 10×1
refill; stop tomorrow                              | 4×1
refill; revise 2                                   | 3×1 10×2
refill; revise 2, undo next                        | 3×1 10×2 10×1
refill; revise 2 tomorrow                          | 4×1 10×2
revise 2 tomorrow, refill                          | 4×1 20×2
refill; revise 2 next                              | 10×1 10×2
refill; revise 2 next, revise 2 for 7 days         | 3×1 17×2
refill; refill next, revise 2                      | 3×1 20×2
refill; refill next, revise 2, undo next           | 3×1 10×2 20×1
refill; refill next, instruct, edit 2              | 3×1 20×2
refill; refill next, revise 20, edit 2             | 3×1 20×2
refill; refill next, revise 2, edit 1              | 33×1
refill, revise 20, edit 2                          | 3×1 20×2
revise 20, refill all, edit 2 first                | 3×1 20×2
revise 2, prescribe 2 behind, edit 4 first         | 3×1 10×4 10×2
revise 2, prescribe 2 behind, remove first         | 10×1 10×2
refill, prescribe 2 behind, remove first           | 10×1 10×2
prescribe 4 in 14 days, prescribe 2 behind, remove first | 10×1 7×0 10×2
prescribe 3 in 7 days, prescribe 4 behind, revise 2, remove first | 3×1 10×2 10×4
prescribe 4 behind, prescribe 3 behind, prescribe 2 behind, fail, remove first | 10×1 10×3 10×2
prescribe 4 in 14 days, prescribe 2 for 5 days behind, prescribe 3 behind, fail, remove first | 10×1 7×0 5×2 10×3
refill; instruct, refill next, edit 2 first        | 3×1 20×2
prescribe 1 in 7 days, revise 2 for 7 days         | 3×1 7×2 10×1
refill; prescribe 1 in 17 days, revise 2           | 3×1 10×2 7×0 10×1
refill; instruct tomorrow                          | 24×1
refill; revise 2, remove                           | 20×1
refill; revise 2; stop                             | 3×1
refill; revise 2, stop, remove                     | 3×1
refill; revise 2, stop, undo                       | 3×1 10×2
refill; revise 2, stop, undo next, undo            | 3×1 10×2 10×1
refill; refill next; revise 2 second, stop, remove | 3×1
refill; revise 2; refill; stop                     | 3×1
revise 2; revise 3; refill                         | 3×1 20×3
revise 2; revise 3, refill                         | 3×1 20×3
refill; instruct                                   | 23×1
refill; refill next; instruct                      | 33×1
refill; instruct for 3 days                        | 16×1
refill; next day, revise 2                         | 4×1 10×2
refill; next day, instruct                         | 24×1
refill; next day, instruct for 3 days              | 17×1
refill; next day, stop                             | 4×1
refill; next day, instruct; next day, stop         | 5×1
refill; next day, refill next; next day, stop      | 5×1
refill; next day, instruct; next day, refill next; next day, stop | 6×1
revise 2; next day, refill                         | 3×1 20×2
stop, refill all                                   | 3×1
stop; refill all                                   | 3×1
refill; stop; refill all                           | 3×1
refill; stop next, refill all                      | 10×1
stop tomorrow; refill all                          | 4×1
revise 2; refill all                               | 3×1 20×2
revise 2 tomorrow; refill all                      | 4×1 10×2
stop tomorrow                                      | 4×1
stop; prescribe 2                                  | 3×1 10×2
refill; stop; prescribe 2                          | 3×1 10×2
taper; revise 4 for 7 days                         | 3×1 7×4 5×2 5×3
taper; stop                                        | 3×1
colleague refills; stop                            | 3×1
colleague refills; revise 2                        | 3×1 10×2
colleague refills; instruct                        | 23×1
coffee prescribe 3, refill; coffee revise 4, stop  | 3×1 / 3×0 10×4
revise 1-0-2; revise 2-0-1, refill                 | 3×1 20×3
revise 2 for 1 month; refill                       | 3×1 60×2
refill; instruct for 1 month                       | 43×1
set; calcium refill; calcium revise 2              | 10×1 / 3×0 90×2
refill; stop tomorrow, undo                        | 20×1
stop tomorrow; instruct for 7 days                 | 10×1
revise 2 tomorrow; revise 3                        | 3×1 1×3 10×2
refill; back 2, revise 2                           | 1×1 10×2
refill; back 2, stop                               | 1×1
back 2, revise 2; back 0, refill                   | 1×1 20×2
coffee prescribe 1; coffee refill; later, coffee prescribe 2 | 10×1 / 3×0 20×1 10×0 10×2
coffee prescribe 1 for 3 days; next day, next day, coffee refill; next day, next day, coffee stop; coffee prescribe 2 | 10×1 / 3×0 4×1 10×2
`

/** "Later" a month has passed, and the patient comes again. A device doesn't list what has run out. */
const ONLINE_SCENES = `
stop; later, refill all                            | 3×1
refill; stop; later, refill all                    | 3×1
refill; stop next; later, refill all               | 10×1 23×0 10×1
stop tomorrow; later, refill all                   | 4×1
revise 2; later, refill all                        | 3×1 10×2 20×0 10×2
revise 2 tomorrow; later, refill all               | 4×1 10×2 19×0 10×2
taper; later, refill all                           | 10×1 5×2 5×3 13×0 5×3
`

const scenesIn = (table: string) =>
  table
    .trim()
    .split('\n')
    .map(line => line.split('|').map(cell => cell.trim()) as [string, string])

const NOON = addSeconds(DateUtil.today(), 12 * 3600)
const TEA = 'Tea'
const DRUGS: Readonly<Record<string, string>> = { coffee: 'Coffee', calcium: 'Calcium' }

const AFTERNOON = addSeconds(addDays(NOON, -3), 3 * 3600)

/** What is taken on each day at three in the afternoon. */
const told = (orders: readonly Taken[]) => dayByDay(orders, AFTERNOON, 200)

interface Place {
  readonly platform: TestPlatform
  /** Whether a device synchronises after each save, and not only in the end. */
  readonly sendsAtOnce?: boolean
}

/** Hundreds of scenes take minutes. Each place has a file of its own, so that they are played side by side. */
export function testScenes({ platform, sendsAtOnce = false }: Place): void {
  const scenes = [SCENES, ...(platform === 'online' ? [ONLINE_SCENES] : [])].flatMap(scenesIn)
  describe.each(Object.entries({ standard, other }))('on a server with %s habits', (_, habits) => {
    let doctor: Prescriber

    beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: addDays(NOON, -3) }))
    afterEach(() => void vi.useRealTimers())

    const send = async () => {
      if (platform === 'online') return
      doctor.device.time = addSeconds(DateUtil.now(), 5)
      expect([await doctor.device.synchronise(), await doctor.page.eventQueue.isEmpty()]).toEqual(['succeeded', true])
    }
    async function save() {
      // As much is handed out as is to be taken.
      for (const line of doctor.lines) expect(line.quantity).toBe(quantityOf(line))
      expect([await doctor.save(), ...doctor.errors]).toEqual([true])
      if (sendsAtOnce) await send()
      doctor.device.time = addSeconds(DateUtil.now(), 60)
      await doctor.reload()
    }
    const saved = (drug: string) =>
      doctor.board.tab.saved
        .filter(line => line.getDisplayName()?.startsWith(drug))
        .sort((one, next) => Number(one.effectiveStartDate) - Number(next.effectiveStartDate))
    function lineOf(drug: string, at: number): Line {
      const line = saved(drug).at(at)
      if (!line) throw new Error(`No ${drug} is given`)
      return line
    }
    async function colleagueRefills() {
      await send()
      const { hospital } = doctor.device.server
      const [known = {}] = ordersAt(doctor.device.server, PATIENT).filter(order => nameOf(order) === TEA)
      const scheduledDate = addSeconds(Number(known.effectiveStopDate), 1)
      const order = {
        ...known,
        uuid: null,
        dateActivated: null,
        autoExpireDate: null,
        scheduledDate,
      } as DrugOrderRecord
      const encounter = { encounterUuid: generateUuid(), patientUuid: PATIENT, drugOrders: [order] }
      for (const nurse of hospital.accounts.filter(({ username }) => username === 'nurse'))
        hospital.saveEncounter(encounter, nurse)
      await send()
      await doctor.reload()
    }
    /** Every list that shows the drug offers the same. */
    function refillAll(drug: string) {
      const { actions, history } = doctor.board
      const isMeant = (line: Line) => line.getDisplayName() === drug
      const offers = history?.drugOrderGroups.flatMap(({ drugOrders, key }) => {
        history.select(key)
        return drugOrders.some(isMeant) ? [history.refillable.filter(isMeant)] : []
      })
      const [offer = [], ...others] = offers ?? []
      for (const other of others) expect(other.map(({ key }) => key)).toEqual(offer.map(({ key }) => key))
      actions.refillAll(offer)
    }
    function revise(line: Line, dose: string | undefined, step: string, start: Date | undefined) {
      const { actions, entry } = doctor.board
      actions.revise(line)
      if (!dose) entry.form.set('additionalInstructions', 'With honey')
      else if (dose.includes('-') === line.isUniformDosingType()) entry.form.toggleFrequency()
      const [morning = 0, noon = 0, evening = 0] = dose?.split('-').map(Number) ?? []
      if (dose && entry.form.line.isUniformDosingType()) {
        entry.form.setNumber('dose', morning)
        entry.form.setFrequency('Twice a day')
      } else if (dose) {
        entry.form.setNumber('morningDose', morning)
        entry.form.setNumber('afternoonDose', noon)
        entry.form.setNumber('eveningDose', evening)
      }
      const [, duration, unit = ''] = /for (\d+) (day|week|month)/.exec(step) ?? []
      if (duration) {
        entry.form.setNumber('duration', Number(duration))
        entry.form.setDurationUnit(`${unit[0]?.toUpperCase()}${unit.slice(1)}(s)`)
      }
      if (start) entry.form.startOn(start)
      entry.add()
      expect(entry.alreadyActiveSimilarOrder?.getDescription()).toBeUndefined()
    }

    async function act(said: string) {
      const { actions, newOrders, orderSets } = doctor.board
      const [first = ''] = said.split(' ')
      const drug = DRUGS[first] ?? TEA
      const step = DRUGS[first] ? said.slice(first.length + 1) : said
      const [what = '', which = ''] = step.split(' ')
      if (what === 'prescribe') {
        const [, days = 10] = /for (\d+) days/.exec(step) ?? []
        const [, wait] = /in (\d+) days/.exec(step) ?? []
        const start = wait ? addDays(DateUtil.today(), Number(wait)) : undefined
        await doctor.add(`"${drug}"`, { dose: Number(which), days: Number(days), start })
        if (step.endsWith('behind')) doctor.board.entry.refillConflictingDrug()
        return
      }
      if (what === 'set') {
        await orderSets.getFilteredOrderSets('pregnancy')
        for (const set of orderSets.search?.value?.slice(0, 1) ?? []) await orderSets.addOrderSet(set)
        return
      }
      if (what === 'back') {
        const day = addDays(DateUtil.today(), -Number(which))
        doctor.page.retrospectiveEntryService.resetRetrospectiveEntry(day)
        await doctor.reload()
        return
      }
      if (step === 'fail') return doctor.consultation.preSaveHandler.fire()
      if (step === 'next day') {
        doctor.device.time = addDays(DateUtil.now(), 1)
        await doctor.reload()
        return
      }
      if (step === 'later') {
        const { visits } = doctor.device.server.hospital
        for (const visit of visits.current()) visits.write({ ...visit, stopDatetime: serverDate(DateUtil.now()) })
        doctor.device.time = addDays(DateUtil.now(), 30)
        await doctor.reload()
        return
      }
      if (step === 'refill all') return refillAll(drug)
      if (what === 'edit') {
        const { entry } = doctor.board
        const listed = doctor.lines.at(step.endsWith('first') ? 0 : -1)
        if (listed) entry.edit(listed)
        entry.form.setNumber('dose', Number(which))
        return entry.add()
      }
      const place = step.endsWith('second') ? 1 : 0
      const line = lineOf(drug, step.endsWith('next') ? -1 : place)
      const start = step.endsWith('tomorrow') ? addDays(DateUtil.today(), 1) : undefined
      if (what === 'refill') actions.refill(line)
      else if (what === 'revise') revise(line, which, step, start)
      else if (what === 'instruct') revise(line, undefined, step, start)
      else if (what === 'undo') actions.undoDiscontinue(line)
      else if (what === 'remove')
        for (const each of doctor.lines.slice(0, which ? 1 : undefined)) newOrders.remove(each)
      else if (what === 'colleague') await colleagueRefills()
      else if (what === 'stop') {
        await actions.discontinue(line)
        if (which === 'tomorrow') actions.setStopDay(line, DateUtil.getDateWithoutTime(addDays(NOON, 1)))
      } else if (what === 'taper')
        for (const at of [0, 1])
          await doctor.add(`"${TEA}"`, { dose: 2 + at, days: 5, start: addDays(DateUtil.today(), 7 + 5 * at) })
      else throw new Error(`Nobody can do this: ${step}`)
    }

    it.each(scenes)('%s: %s', async (steps, expected) => {
      doctor = await aPrescriber(platform, habits)
      await doctor.add(`"${TEA}"`, { days: 10 })
      await save()
      await send()
      doctor.device.time = NOON
      await doctor.reload()
      for (const saved of steps.split(';')) {
        for (const step of saved.split(',')) await act(step.trim())
        await save()
      }
      const soon = DateUtil.now()
      // The list tells of today and what is to come.
      const ahead = (orders: readonly Taken[]) =>
        told(
          orders
            .filter(({ to }) => to > Number(soon))
            .map(order => ({ ...order, from: Math.max(order.from, Number(soon)) })),
        )
      const drugs = [TEA, ...Object.values(DRUGS).filter(drug => steps.includes(drug.toLowerCase()))]
      const shown = drugs.map(drug => takenByList(saved(drug)))
      await send()
      const atServer = ordersAt(doctor.device.server, PATIENT)
      const stored = drugs.map(drug => takenAtServer(atServer.filter(order => nameOf(order).startsWith(drug))))
      expect(stored.map(told).join(' / ')).toBe(expected)
      expect(shown.map(ahead)).toEqual(stored.map(ahead))
    })
  })
}
