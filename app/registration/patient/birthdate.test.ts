import { autorun } from 'mobx'
import { afterEach, expect, it, vi } from 'vitest'
import { dateConverter } from '../../common/uiHelper/pickers/dateConverter'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { aDesk, type Desk } from '../testDesk'

afterEach(() => void vi.useRealTimers())

const at = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) })

async function register({ newPatient }: Desk, birthdate: string, entries = {}) {
  const screen = await newPatient({ birthdate: dateConverter.toModel(birthdate), ...entries })
  await screen.create()
  return screen.form.patient.uuid ?? ''
}

const atServer = ({ server }: Desk, uuid: string) => server.hospital.patients.find(uuid)?.person.birthdate?.slice(0, 10)

/** The server of the tests is at +05:30. */
it.each([
  ['Pacific/Pago_Pago', '2026-12-26T20:59:00-11:00', '2026-12-26', '1996-12-26'],
  ['America/New_York', '2026-11-01T01:30:00-05:00', '2026-11-01', '1996-11-01'],
  ['Europe/London', '2026-03-29T23:50:00+01:00', '2026-03-29', '1996-03-29'],
  ['Asia/Kathmandu', '2026-12-26T08:00:00+05:45', '2026-12-26', '1996-12-26'],
  ['Pacific/Auckland', '2026-09-27T13:00:00+13:00', '2026-09-27', '1996-09-27'],
  ['Pacific/Kiritimati', '2026-12-26T23:00:00+14:00', '2026-12-26', '1996-12-26'],
])(
  'keeps every birth date of a device in %s, at the server and on a device elsewhere',
  async (zone, now, today, before) => {
    vi.stubEnv('TZ', zone)
    at(now)
    const desk = await aDesk()
    const screen = await desk.newPatient()
    screen.form.setAge({ years: 30 })
    await screen.create()
    const days = ['2024-02-29', '1985-04-01', today]
    const uuids = [screen.form.patient.uuid ?? '']
    for (const day of days) uuids.push(await register(desk, day))
    await desk.device.synchronise()
    const expected = [before, ...days]
    expect(uuids.map(uuid => atServer(desk, uuid))).toEqual(expected)

    for (const elsewhere of ['Pacific/Honolulu', 'Pacific/Tongatapu']) {
      vi.stubEnv('TZ', elsewhere)
      for (const [index, uuid] of uuids.entries()) {
        const { screen: editing, form } = await desk.edit(uuid)
        expect(dateConverter.toField(form.patient.birthdate)).toBe(expected[index])
        await editing.update()
      }
      await desk.device.synchronise()
      expect(uuids.map(uuid => atServer(desk, uuid))).toEqual(expected)
    }
  },
)

it('takes a child of this morning, and a death, on a form that stood open overnight', async () => {
  const desk = await aDesk()
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date('2026-12-31T20:00') })
  const { form } = await desk.newPatient()
  const leave = autorun(() => form.today)
  vi.setSystemTime(new Date('2027-01-01T08:00'))
  vi.advanceTimersByTime(60_000)
  expect(form.today).toBe('2027-01-01')
  form.setBirthdate(dateConverter.toModel('2027-01-01'))
  expect(form.isUnborn).toBe(false)
  leave()
})

it('keeps a child of tonight until the day has begun at a server further west, and the hour of birth', async () => {
  vi.stubEnv('TZ', 'Pacific/Auckland')
  at('2026-07-05T01:00:00+12:00')
  const desk = await aDesk()
  const uuid = await register(desk, '2026-07-05', { birthtime: DateUtil.parse('1970-01-01T00:40') })
  await desk.device.synchronise()
  expect(atServer(desk, uuid)).toBeUndefined()
  at('2026-07-05T08:00:00+12:00')
  await desk.device.synchronise()
  expect(atServer(desk, uuid)).toBe('2026-07-05')
  const { form } = await desk.edit(uuid)
  expect(DateUtil.formatTime(form.patient.birthtime)).toBe('12:40 am')
  expect(form.patient.age).toMatchObject({ years: 0, months: 0, days: 0 })
  const { pageOfResults } = await desk.page.patientService.search({ query: 'Tara' })
  expect(pageOfResults).toMatchObject([{ age: 0 }])
})
