import { afterEach, expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { serverDate } from '../../../../sandbox/server/hospital/dates'
import { platforms } from '../../../../tests/device/testDevice'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { SEARCH } from '../../routing'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'

afterEach(() => void vi.unstubAllEnvs())

it.each([...platforms, 'online'] as const)(
  'entries of a past day stay together, and apart from those of today, on %s',
  async platform => {
    vi.stubEnv('TZ', 'Asia/Kathmandu')
    const { atServer, board, current, device, page, save } = await aConsultation({ platform })
    const pastDay = DateUtil.subtractDays(DateUtil.today(), 8)
    const openOn = async (day: Date) => {
      page.retrospectiveEntryService.resetRetrospectiveEntry(day)
      await page.navigation.go(SEARCH, { configName: 'default' })
      return board('/consultation', ConsultationSummaryController)
    }
    ;(await openOn(pastDay)).onNoteChanged('Rest')
    await save()
    const today = await openOn(DateUtil.today())
    expect(current().consultationNote.value).toBeUndefined()
    today.onNoteChanged('Walk')
    await save()
    const again = await openOn(pastDay)
    expect(current().consultationNote.value).toBe('Rest')
    again.onNoteChanged('Rest in bed')
    await save()
    expect(await atServer()).toMatchObject([
      { values: ['Consultation Note: Walk'] },
      { values: ['Consultation Note: Rest in bed'] },
    ])
    const stored = device.server.hospital.encounters.find(String(current().encounterUuid))
    expect(DateUtil.parse(stored?.encounterDateTime)).toEqual(pastDay)
  },
)

it('nothing is dated back to a day before the patient was born, which the server would refuse for ever', async () => {
  const { atServer, board, current, device, errors, page, save } = await aConsultation({ platform: 'chrome-app' })
  const { hospital } = device.server
  const born = DateUtil.subtractDays(DateUtil.today(), 3)
  const record = hospital.patients.find(cases.longTerm.uuid)
  if (record) hospital.changePatient({ ...record, person: { ...record.person, birthdate: serverDate(born) } })
  await device.synchronise()
  const noteOn = async (day: Date) => {
    page.retrospectiveEntryService.resetRetrospectiveEntry(day)
    await page.navigation.go(SEARCH, { configName: 'default' })
    const summary = await board('/consultation', ConsultationSummaryController)
    summary.onNoteChanged('Well')
    await save()
    return [errors(), await atServer()]
  }
  expect(await noteOn(DateUtil.subtractDays(born, 1))).toEqual([[expect.stringContaining('not born yet')], []])
  current().isEdited = false
  expect(await noteOn(born)).toMatchObject([[], [{ values: ['Consultation Note: Well'] }]])
})
