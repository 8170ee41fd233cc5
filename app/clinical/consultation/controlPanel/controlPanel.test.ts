import { expect, it } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { RecentPatientsController } from '../../recentPatients/recentPatientsController'
import { DiagnosisController } from '../diagnosis/diagnosisController'
import type { ConsultationInputs } from '../header/consultationController'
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

it('leads back to the dashboard of the enrolment that is open, with the same consultation', async () => {
  const patient = cases.tuberculosis
  const { board, current, enrol, header, open, page } = await aConsultation({ patient })
  await board(`/consultation?programUuid=tb&enrollment=${enrol(patient)}`, class {})
  const consultation = current()
  const link = new ControlPanelController(page, header().inputs).getDashboardLink()
  const { consultationContext } = (await open(link.slice(1))) as ConsultationInputs
  expect(consultationContext.current).toBe(consultation)
  const recent = new RecentPatientsController(page, { ...header().inputs, patient })
  expect(recent.dashboardAddress(patient.uuid)).toBe(link)
})
