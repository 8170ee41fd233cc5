import { screen } from '@testing-library/react'
import { describe, expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { aConsultation } from '../testConsultation'
import { DiagnosisController } from './diagnosisController'

it('takes no diagnosis on a device where only coded ones are allowed, and says why', async () => {
  const { device, draw, open } = await aClinicalPage({ platform: 'android' })
  const files = (await device.store.getConfig('clinical'))?.value
  const app = { id: 'zanvik.clinical', config: { allowOnlyCodedDiagnosis: true } }
  await device.store.insertConfig('clinical', { ...files, 'app.json': app }, 'changed')
  await open(dashboardOf(cases.longTerm, '/diagnosis'))
  draw()
  await screen.findByText(/needs the online client/)
  expect(screen.queryByRole('textbox')).toBeNull()
})

describe.each(platforms)('a diagnosis saved by mistake on %s', platform => {
  it.each(['before it is sent', 'after it is sent', 'while it is on its way'])(
    '%s, is changed, taken back and made anew',
    async when => {
      const { board, device, page, save } = await aConsultation({ platform })
      const open = () => board('/diagnosis', DiagnosisController)
      const { encounters } = device.server.hospital
      const atServer = () =>
        encounters
          .of(cases.longTerm.uuid)
          .flatMap(({ zanvikDiagnoses = [] }) =>
            zanvikDiagnoses.flatMap(({ certainty, comments, freeTextAnswer, voided }) =>
              ['Bee sting', 'Wasp sting'].includes(String(freeTextAnswer)) && !voided
                ? [`${freeTextAnswer} ${certainty} ${comments}`.trim()]
                : [],
            ),
          )
      const saved = (screen: DiagnosisController) => screen.consultation.savedDiagnosesFromCurrentEncounter
      const enter = (screen: DiagnosisController, text: string) => {
        const row = screen.rows.find(each => each.isEmpty()) as Diagnosis
        screen.type(row, text)
        screen.toggleAccepted(row)
        screen.change(row, { order: 'PRIMARY', certainty: 'PRESUMED', comments: 'On the left arm' })
      }
      let settle = async () => {}
      const send = async () => {
        if (when === 'after it is sent') await device.synchronise()
        if (when !== 'while it is on its way') return
        const release = device.server.faults.hold('POST *zanvikencounter')
        device.server.journal.clear()
        const sending = device.synchronise()
        await vi.waitUntil(() => device.server.journal.sentTo('zanvikencounter').length)
        settle = async () => {
          release()
          await sending
        }
      }
      const first = await open()
      enter(first, 'Bee sting')
      enter(first, 'Wasp sting')
      await save()
      await send()

      const second = await open()
      const [bee, wasp] = ['Bee sting', 'Wasp sting'].map(name =>
        saved(second).find(row => row.getDisplayName() === name),
      ) as [Diagnosis, Diagnosis]
      second.change(bee, { certainty: 'CONFIRMED', comments: '' })
      await second.deleteDiagnosis(wasp)
      await save()
      await settle()
      expect(saved(await open()).map(row => [row.getDisplayName(), row.certainty, row.comments])).toEqual([
        ['Bee sting', 'CONFIRMED', ''],
      ])
      await device.synchronise()
      expect(atServer()).toEqual(['Bee sting CONFIRMED'])

      const third = await open()
      await third.deleteDiagnosis(saved(third)[0] as Diagnosis)
      enter(third, 'Bee sting')
      await save()
      await device.synchronise()
      expect([atServer(), page.messagingService.messages.error]).toEqual([['Bee sting PRESUMED On the left arm'], []])
    },
  )
})
