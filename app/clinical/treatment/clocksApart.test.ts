import { expect, it, onTestFinished, vi } from 'vitest'
import { clock as serverClock } from '../../../sandbox/server/hospital/dates'
import { nameOf, ordersAt } from '../../../tests/treatment/records'
import { setByServer } from '../../common/util/dates/clock'
import { aPrescriber, namesOf, PATIENT, type Prescriber } from './testTreatment'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const SERVER_TIME = Date.parse('2026-12-20T08:00:00Z')

/** From when to when the server has the patient taking it, in seconds since the beginning. */
const takenAtServer = ({ device }: Prescriber, drug: string) =>
  ordersAt(device.server, PATIENT)
    .filter(order => nameOf(order).startsWith(drug) && order.action !== 'DISCONTINUE')
    .map(({ effectiveStartDate, effectiveStopDate }) =>
      [effectiveStartDate, effectiveStopDate].map(date => (Number(date) - SERVER_TIME) / 1000),
    )
    .sort(([one = 0], [next = 0]) => one - next)

it.each([
  ['ten minutes behind', -10 * MINUTE],
  ['three seconds behind', -3000],
  ['ten minutes ahead', 10 * MINUTE],
  ['a day behind', -DAY],
  ['a day ahead', DAY],
])('online, drugs begin and end when they are saved, also under a clock that is %s', async (_, ahead) => {
  vi.useFakeTimers({ toFake: ['Date'], now: SERVER_TIME })
  onTestFinished(() => void vi.useRealTimers())
  const doctor = await aPrescriber()
  vi.setSystemTime(SERVER_TIME + ahead)
  vi.spyOn(serverClock, 'now').mockImplementation(() => new Date(Date.now() - ahead))
  const work = async (...entries: readonly (() => unknown)[]) => {
    for (const enter of entries) await enter()
    vi.setSystemTime(Date.now() + 5000)
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
  }
  const taken = () =>
    doctor.recent
      .filter(line => line.isActive())
      .map(line => namesOf([line])[0] + (line.isScheduled() ? ' later' : ''))
      .filter(name => /^(Metformin|Omeprazole|Tea)/.test(name))
      .sort()

  doctor.page.http.onDatedAnswer = setByServer
  await doctor.open()
  await work(() => doctor.add('"Tea"'))
  await work(
    () => doctor.revise('Omeprazole', 2),
    () => doctor.stop('Metformin'),
  )
  expect(taken()).toEqual(['Omeprazole', 'Tea'])
  const [before = [], after = []] = takenAtServer(doctor, 'Omeprazole')
  expect(Number(after[0]) - Number(before[1])).toBe(1)
  await work(() => doctor.stop('Tea'))
  expect(taken()).toEqual(['Omeprazole'])
  // Some servers end it when the stop was entered, others when it is saved.
  const [[from, to] = []] = takenAtServer(doctor, 'Tea')
  expect(from).toBe(5)
  expect(Math.abs(Number(to) - 12)).toBeLessThan(4)
})
