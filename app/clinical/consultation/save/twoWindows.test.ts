import { describe, expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { conceptOf } from '../../../../sandbox/server/hospital/cases/chart'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
import { Prescriber } from '../../treatment/testTreatment'
import { nameIn } from '../diagnosis/diagnosisController'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'

const PATIENT = cases.longTerm
const noted = (text: string) => ({ values: [`Consultation Note: ${text}`] })

describe.each([...platforms, 'online'] as const)('on %s, with two windows', platform => {
  it('the consultation opens as the other one has saved it since the dashboard was opened', async () => {
    const { atServer, board, current, device, open, save } = await aConsultation({ platform })
    await open(dashboardOf(PATIENT))
    const other = await new Prescriber(device, PATIENT.uuid).reload()
    for (const text of ['Rest', 'Rest and tea']) {
      other.consultation.consultationNote.write(text)
      await other.save()
      const summary = await board('/consultation', ConsultationSummaryController)
      expect(current().consultationNote.value).toBe(text)
      if (text !== 'Rest') summary.onNoteChanged('Walk')
      else await open(dashboardOf(PATIENT))
    }
    await save()
    expect(await atServer()).toMatchObject([noted('Walk')])
  })

  it.each([
    ['one after the other', (saves: readonly (() => Promise<unknown>)[]) => saves[0]?.().then(saves[1])],
    ['at once', (saves: readonly (() => Promise<unknown>)[]) => Promise.all(saves.map(save => save()))],
  ])('both of which save for the first time %s, there is one encounter with both notes', async (_, saveAll) => {
    const { atServer, device } = await aConsultation({ platform })
    const windows = [
      await new Prescriber(device, PATIENT.uuid).reload(),
      await new Prescriber(device, PATIENT.uuid).reload(),
    ]
    for (const [number, { consultation }] of windows.entries()) consultation.consultationNote.write(`Note ${number}`)
    await saveAll(windows.map(window => () => window.save()))
    expect(await atServer()).toMatchObject([{ values: [0, 1].map(number => `Consultation Note: Note ${number}`) }])
  })
})

it.each([
  [{ comments: 'Worse' }, ['Worse']],
  [{ certainty: 'PRESUMED' }, ['Better']],
])(
  'online, a diagnosis that stands commented since another window was opened is changed there by %j, not doubled',
  async (change, comments) => {
    const { device } = await aConsultation({ platform: 'online' })
    const openWindow = () => new Prescriber(device, PATIENT.uuid).reload()
    const diabetes = ({ consultation }: Prescriber) =>
      [...consultation.pastDiagnoses, ...consultation.savedDiagnosesFromCurrentEncounter].filter(
        each => nameIn(each) === 'Diabetes Mellitus',
      )
    const edit = async (window: Prescriber, changes: object) => {
      Object.assign(diabetes(window)[0] ?? {}, changes, { isDirty: true })
      await window.save()
    }
    // The first save takes it over from an earlier encounter, the second finds it in its own.
    const [first, stale] = [await openWindow(), await openWindow()]
    await edit(first, { comments: 'Better' })
    await edit(stale, { comments: 'As before' })
    expect(diabetes(await openWindow()).map(each => each.comments)).toEqual(['As before'])
    await edit(first, change)
    expect(diabetes(await openWindow()).map(each => each.comments)).toEqual(comments)
  },
)

it.each(platforms)(
  'on %s, the consultation opens with what its doctor has written at a desk, after "Sync"',
  async platform => {
    const { atServer, board, current, device, open, save } = await aConsultation({ platform })
    await open(dashboardOf(PATIENT))
    const { accounts } = device.server.hospital
    const doctor = accounts.find(({ username }) => username === 'doctor')
    const note = { concept: conceptOf('Consultation Note'), value: 'Rest' }
    const atDesk = { encounterUuid: '', patientUuid: PATIENT.uuid, observations: [note] }
    if (doctor) device.server.hospital.saveEncounter(atDesk, doctor)
    await device.synchronise()
    const summary = await board('/consultation', ConsultationSummaryController)
    expect(current().consultationNote.value).toBe('Rest')
    summary.onNoteChanged('Walk')
    await save()
    expect(await atServer()).toMatchObject([noted('Walk')])
  },
)
