import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { DiagnosisController } from '../diagnosis/diagnosisController'
import { aConsultation } from '../testConsultation'
import { ControlPanelController } from './controlPanelController'

it('offers documents and the consultation of an open visit, but follows no link away from invalid input', async () => {
  const { board, header, page } = await aConsultation({ patient: cases.tuberculosis })
  const diagnoses = await board('/diagnosis', DiagnosisController)
  const panel = new ControlPanelController(page, header().inputs)
  page.clinicalController.toggleControlPanel()
  await panel.documents.run()
  expect(panel.documents.state).toBe('shown')
  expect(panel.consultationLink).toMatch(/concept-set-group\/observations\?encounterUuid=active$/)
  const [row] = diagnoses.rows as [never]
  diagnoses.type(row, 'Half-typ')
  expect([panel.changeContext(), page.clinicalController.showControlPanel]).toEqual([false, true])
  diagnoses.remove(row)
  expect([panel.changeContext(), page.clinicalController.showControlPanel]).toEqual([true, false])
})
