import { expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'

const HOUR = 3_600_000
const noted = (text: string) => ({ values: [`Consultation Note: ${text}`] })

it.each(['online', 'chrome-app'] as const)(
  'what is entered on a screen that stood open overnight goes into an encounter of its own, %s',
  async platform => {
    const { atServer, board, current, device, page, save } = await aConsultation({ platform })
    const write = async (text: string) =>
      (await board('/consultation', ConsultationSummaryController)).onNoteChanged(text)
    const comeBack = async () => {
      document.dispatchEvent(new Event('visibilitychange'))
      await vi.waitUntil(() => !page.spinner.isWaiting, 10_000)
    }
    await write('Fever')
    await save()
    const evening = current()
    device.time = new Date(Number(device.time) + 0.75 * HOUR)
    await comeBack()
    expect(current()).toBe(evening)

    device.time = new Date(Number(device.time) + 12 * HOUR)
    // The server's own clock stands still.
    device.server.hospital.properties['zanvik.encountersession.duration'] = '0'
    const dialog = Object.assign(document.createElement('dialog'), { open: true })
    document.body.append(dialog)
    const asked = vi.spyOn(page.encounterService, 'getEncounterType')
    await comeBack()
    expect(asked).not.toHaveBeenCalled()
    dialog.remove()
    await comeBack()
    await vi.waitFor(() => expect(current().encounterUuid).toBeNull())
    await write('Better')
    const morning = current()
    await comeBack()
    expect(current()).toBe(morning)
    await save()
    expect(await atServer()).toMatchObject([noted('Better'), noted('Fever')])
  },
)

it.each(['online', ...platforms] as const)(
  'what was typed in the evening is saved there, and tells so, before the morning gets an encounter of its own, %s',
  async platform => {
    const { atServer, board, current, device, header, page, save } = await aConsultation({ platform })
    const write = async (text: string) =>
      (await board('/consultation', ConsultationSummaryController)).onNoteChanged(text)
    await write('Fever')
    await save()
    await write('Fever and cough')
    const evening = current()
    device.time = new Date(Number(device.time) + 24 * HOUR)
    device.server.hospital.properties['zanvik.encountersession.duration'] = '0'
    expect(header().earlierDay).toBeUndefined()
    document.dispatchEvent(new Event('visibilitychange'))
    await vi.waitFor(() => expect(header().earlierDay).toBe(DateUtil.formatDateWithoutTime(evening.encounterDateTime)))
    expect(current()).toBe(evening)
    await save()
    await vi.waitUntil(() => !page.spinner.isWaiting, 10_000)
    expect([current().encounterUuid, header().earlierDay]).toEqual([null, undefined])
    await write('Better')
    await save()
    expect(await atServer()).toMatchObject([noted('Better'), noted('Fever and cough')])
  },
)

it('a board that was being opened when the consultation made way works on the new one', async () => {
  const { board, current, device, open, page, save } = await aConsultation({ platform: 'chrome-app' })
  ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Fever')
  await save()
  await open(dashboardOf(cases.longTerm))
  device.time = new Date(Number(device.time) + 12 * HOUR)

  let answer = (_: []) => {}
  vi.spyOn(page.treatmentService, 'getActiveDrugOrders').mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  const reading = vi.spyOn(page.diagnosisService, 'populateDiagnosisInformation')
  const opening = open(dashboardOf(cases.longTerm, '/treatment?tabConfigName=allMedicationTabConfig'))
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitUntil(() => reading.mock.results.length > 0)
  await reading.mock.results[0]?.value
  await new Promise(resolve => setTimeout(resolve))
  answer([])
  await opening

  await vi.waitFor(() => expect(current().encounterUuid).toBeNull())
  await vi.waitUntil(() => !page.spinner.isWaiting && !page.router.globals.transition, 10_000)
  expect(page.router.globals.successfulTransitions.peekTail()?.injector().get('consultation')).toBe(current())
})
