import { expect, it, vi } from 'vitest'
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
