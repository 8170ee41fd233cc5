/*
 * Checks which hours the server records for a drug when a consultation is begun in the evening and
 * saved the next morning. The clock is set to the evening before each test, one line is saved so
 * that the consultation is under way, and the test then moves the clock itself. Results are read
 * from the server's orders, so a device has to synchronise before they can be compared.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { drug } from '../../../sandbox/server/hospital/cases/chart'
import { platforms } from '../../../tests/device/testDevice'
import { nameOf, ordersAt } from '../../../tests/treatment/records'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { generateUuid } from '../../common/util/uuid'
import { aPrescriber, PATIENT, type Prescriber } from './testTreatment'

const CETIRIZINE = 'Cetirizine 10 mg Tablet'
const HOUR = 3600
const EVENING = DateUtil.addSeconds(DateUtil.today(), 18 * HOUR)
/**
 * Nine o'clock of the next day: 18 + 15 = 33 hours after today's midnight, which is 24 + 9.
 */
const MORNING = DateUtil.addSeconds(EVENING, 15 * HOUR)

describe.each(['online', ...platforms] as const)('on %s, in a consultation that is open since yesterday', platform => {
  let doctor: Prescriber

  beforeEach(async () => {
    // Without fake timers this replaces only the date, so real timeouts and promises still run. It
    // has to come before the prescriber is made, whose consultation is to begin in the evening.
    vi.setSystemTime(EVENING)
    doctor = await aPrescriber(platform)
    await doctor.add('"Tea"')
    await doctor.save()
  })
  afterEach(() => void vi.useRealTimers())

  /** From when to when the server has the patient taking it, in hours since the evening. */
  async function takenOf(name: string) {
    // Comparing the errors along with the result makes a refused save show its reason.
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    if (platform !== 'online') expect(await doctor.device.synchronise()).toBe('succeeded')
    return ordersAt(doctor.device.server, PATIENT)
      .filter(order => nameOf(order) === name)
      .map(({ effectiveStartDate, effectiveStopDate }) =>
        [effectiveStartDate, effectiveStopDate].map(date => Math.round((Number(date) - Number(EVENING)) / HOUR / 1000)),
      )
      .sort(([one = 0], [next = 0]) => one - next)
  }

  it.each([
    ['that is added today', async () => {}, () => doctor.add('"Coffee"')],
    ['whose name was typed yesterday', () => doctor.enter('"Coffee"'), () => doctor.board.entry.add()],
    ['that was added yesterday and is saved today', () => doctor.add('"Coffee"'), () => {}],
    [
      'that stood behind another dose, which is removed today,',
      async () => {
        // Tomorrow is reckoned while the clock still shows the evening, so it means the day on
        // which the test saves.
        await doctor.add('"Coffee"', { start: DateUtil.addDays(DateUtil.today(), 1) })
        await doctor.add('"Coffee"', { dose: 2 })
        doctor.board.entry.refillConflictingDrug()
      },
      () => {
        for (const first of doctor.lines.slice(0, 1)) doctor.board.newOrders.remove(first)
      },
    ],
  ])('a drug %s is taken from today on, for all its days', async (_, before, after) => {
    await before()
    vi.setSystemTime(MORNING)
    await after()
    // The morning is hour 15 and the five days add 120 hours, so the one period is [15, 135].
    // Rounding to hours hides the seconds at either end.
    expect(await takenOf('Coffee')).toEqual([[15, 15 + 5 * 24]])
  })

  it.each([
    ['revision goes on as a new order', () => doctor.revise('Cetirizine', 2), [[15, 15 + 24]]],
    ['stop has nothing left to say', () => doctor.stop('Cetirizine'), []],
  ])('of a drug that runs out overnight the unsaved %s', async (_, change, rest) => {
    const { hospital } = doctor.device.server
    // The order of one day is cut short at 18 + 8 = 26 hours, two o'clock at night, before the
    // morning's save.
    const drugOrders = [{ ...drug(CETIRIZINE, 1), autoExpireDate: DateUtil.addSeconds(EVENING, 8 * HOUR) }]
    const encounter = { encounterUuid: generateUuid(), encounterDateTime: EVENING, patientUuid: PATIENT, drugOrders }
    for (const nurse of hospital.accounts.filter(({ username }) => username === 'nurse'))
      hospital.saveEncounter(encounter, nurse)
    if (platform !== 'online') await doctor.device.synchronise()
    await doctor.open()
    await change()
    vi.setSystemTime(MORNING)
    // The order of the evening keeps its [0, 8] in both cases. The revision adds [15, 39], a day
    // counted from the morning, and the stop adds nothing.
    expect(await takenOf(CETIRIZINE)).toEqual([[0, 8], ...rest])
  })
})
