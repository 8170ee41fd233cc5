/*
 * Checks when drug orders begin and end, and which further orders the pharmacy refuses. Each test
 * builds its own hospital with one patient and gets back a function that prescribes for that
 * patient. The clock stands still at one moment, and times are counted in seconds from it,
 * negative ones lying in the past. Refusals are recognised by a part of the error's message.
 */
import { describe, expect, it, vi } from 'vitest'
import type { DrugOrderRecord } from '../../app/common/records/encounter'
import { createServer } from '.'
import { clock, day } from './hospital/dates'
import { type Habits, otherHabits, standardHabits } from './hospital/habits'
import { drugs } from './hospital/ordering/pharmacy'
import { uuidOf } from './hospital/seed'

const now = new Date('2026-12-20T10:00:00Z')
/**
 * Seconds from the fixed moment: at(-60) is a minute before it.
 */
const at = (seconds: number) => new Date(Number(now) + seconds * 1000)
const HOUR = 3600

function aPharmacy(habits?: Partial<Habits>, secondsAgo = HOUR) {
  const { hospital } = createServer({ patients: 1, habits })
  const patientUuid = hospital.population.at(0).uuid
  const [doctor] = hospital.accounts
  if (!doctor) throw new Error('The hospital has no doctor')
  // The clock is fixed only after the hospital has been built, so the patient's own data come from
  // the real time.
  vi.spyOn(clock, 'now').mockReturnValue(now)
  // Every call is a new encounter of the same patient, so orders meet those of earlier calls.
  let count = 0
  /** In an encounter that began an hour ago, or so many seconds. Answers its orders. */
  return (...drugOrders: DrugOrderRecord[]) =>
    hospital.saveEncounter(
      { encounterUuid: uuidOf('encounter', count++), patientUuid, encounterDateTime: at(-secondsAgo), drugOrders },
      doctor,
    )?.drugOrders ?? []
}

const tea = (changes: Partial<DrugOrderRecord> = {}): DrugOrderRecord => ({
  drugNonCoded: 'Ginger tea',
  duration: 5,
  durationUnits: 'Day(s)',
  ...changes,
})
const timesOf = (orders: readonly DrugOrderRecord[]) =>
  orders.map(({ effectiveStartDate, effectiveStopDate }) =>
    [effectiveStartDate, effectiveStopDate].map(date => (Number(date) - Number(now)) / 1000),
  )

describe('a drug order', () => {
  it.each<[string, DrugOrderRecord, Partial<Habits>, number]>([
    ['on its arrival', tea(), {}, 0],
    ['with its encounter', tea(), otherHabits, -HOUR],
    ['when it was activated', tea({ dateActivated: at(-60) }), {}, -60],
    ['on its scheduled day', tea({ dateActivated: at(-60), scheduledDate: at(HOUR) }), {}, HOUR],
  ])('begins %s', (_, order, habits, start) => {
    // Both ends belong to the course, hence the second less: five days are 432000 seconds, so one
    // that starts at 0 stops at 431999, and one that starts at -3600 stops at 428399.
    expect(timesOf(aPharmacy(habits)(order))).toEqual([[start, start + (5 * day) / 1000 - 1]])
  })

  // In the second case three days from 00:00:01 on the 21st, less one second, come to midnight on
  // the 24th. Both cases therefore end at 23:59:59 on that day.
  it.each([
    ['that is told', { autoExpireDate: new Date(2026, 11, 24) }],
    ['that is worked out', { scheduledDate: new Date(2026, 11, 21, 0, 0, 1), duration: 3 }],
  ])('takes an end at midnight %s for the end of that day', (_, order) => {
    const [[, end = 0] = []] = timesOf(aPharmacy()(tea(order)))
    expect(new Date(Number(now) + end * 1000)).toEqual(new Date(2026, 11, 24, 23, 59, 59))
  })

  it.each<[string, DrugOrderRecord[], string]>([
    ['the same free text in other letters', [tea({ drugNonCoded: 'GINGER Tea' })], 'more.than.one'],
    ['the same order again, whatever it is called', [tea({ uuid: 'mine' })], 'more.than.one'],
    ['one that starts when the other ends', [tea({ scheduledDate: at((5 * day) / 1000 - 1) })], 'more.than.one'],
    ['a stop in the future', [tea({ action: 'DISCONTINUE', dateActivated: at(1) })], 'future'],
    ['a stop before its encounter', [tea({ action: 'DISCONTINUE', dateActivated: at(-HOUR - 1) })], 'encounter'],
    [
      'a stop and a new order at once',
      [tea({ action: 'DISCONTINUE' }), tea({ scheduledDate: at(1) })],
      'more.than.one',
    ],
  ])('is followed by no other: %s', (_, orders, reason) => {
    const prescribe = aPharmacy()
    const [{ uuid: previousOrderUuid } = {}] = prescribe(tea())
    // Only orders with an action refer to the first one. The rest go in as new orders and collide
    // by what they prescribe.
    const sent = orders.map(order => (order.action ? { ...order, previousOrderUuid } : order))
    expect(() => prescribe(...sent)).toThrow(reason)
    // Another drug is still accepted, so it is the likeness to the first order that counts, and a
    // refusal does not block the patient.
    expect(() => prescribe(tea({ drug: { uuid: drugs[0]?.uuid ?? '' }, drugNonCoded: null }))).not.toThrow()
  })

  it('is neither revised nor stopped in the second in which it was given, or without a unit of duration', () => {
    const prescribe = aPharmacy()
    const dateActivated = at(-60)
    const [{ uuid: previousOrderUuid } = {}] = prescribe(tea({ dateActivated }))
    // Both actions can be tried on one order, because a refused change leaves it as it was.
    for (const action of ['REVISE', 'DISCONTINUE'] as const) {
      expect(() => prescribe(tea({ action, dateActivated, previousOrderUuid }))).toThrow('already stopped')
      expect(() => prescribe(tea({ action, previousOrderUuid, durationUnits: null }))).toThrow('durationUnits')
    }
  })

  it('is neither revised nor stopped once it has run out', () => {
    const prescribe = aPharmacy()
    const [{ uuid: previousOrderUuid } = {}] = prescribe(tea({ dateActivated: at(-HOUR), autoExpireDate: at(-60) }))
    for (const action of ['REVISE', 'DISCONTINUE'] as const)
      expect(() => prescribe(tea({ action, previousOrderUuid }))).toThrow('already stopped')
  })

  it.each([
    ['as of then', standardHabits],
    ['as of now by older servers', otherHabits],
  ])('of an earlier day is judged %s', (_, habits) => {
    const DAY = day / 1000
    // The encounter lies nine days back, since no order may be dated before its encounter and the
    // earliest here is eight days old.
    const prescribe = aPharmacy(habits, 9 * DAY)
    const [{ uuid: runOut } = {}] = prescribe(tea({ dateActivated: at(-8 * DAY) }))
    // The order to be stopped ran from day -8 to day -3. On day -5 it was still running, but by
    // now it has run out.
    const change = () =>
      prescribe(tea({ action: 'DISCONTINUE', previousOrderUuid: runOut, dateActivated: at(-5 * DAY) }))
    // Would run from day -2 to day 3 and so overlaps the order of day -1, which did not exist yet
    // on day -2.
    const beside = () => prescribe(tea({ dateActivated: at(-2 * DAY), duration: 5 }))
    prescribe(tea({ dateActivated: at(-DAY) }))
    if (habits.judgesAsOfDay) expect([change().length, beside().length]).toEqual([1, 1])
    else {
      expect(change).toThrow('already stopped')
      expect(beside).toThrow('more.than.one')
    }
  })

  it.each<[string, Partial<Habits>, number]>([
    ['as soon as its revision is activated, though that starts later', {}, -1],
    ['when its revision starts', otherHabits, HOUR - 1],
  ])('ends %s', (_, habits, end) => {
    const prescribe = aPharmacy(habits)
    const [{ uuid } = {}] = prescribe(tea({ dateActivated: at(-60) }))
    prescribe(tea({ action: 'REVISE', previousOrderUuid: uuid, dateActivated: now, scheduledDate: at(HOUR) }))
    expect(() => prescribe(tea({ scheduledDate: at(end) }))).toThrow('more.than.one')
    // With the standard habits this runs from 0 to 3599, which just fills the gap between the old
    // order's end at -1 and the revision's start at 3600.
    expect(() => prescribe(tea({ scheduledDate: at(end + 1), autoExpireDate: at(HOUR - 1) }))).not.toThrow()
  })
})
