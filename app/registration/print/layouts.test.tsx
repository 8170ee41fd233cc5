/*
 * Checks what printed layouts get and show, on a simulated desk whose server can be told to fail.
 * The first test draws a widget from markup with and without the server, the second has a
 * diagnosis search refused, and the third prints for one patient from two screens and compares the
 * data handed to the printer. That captured data is then drawn again, so the templates run on what
 * a real print would pass them.
 */
import { readFileSync } from 'node:fs'
import { cleanup, render } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { addCases, cases } from '../../../sandbox/server/hospital/cases'
import { textsOf, unshown } from '../../common/displayControls/frame/testControls'
import type { PatientForm } from '../../common/domain/registration/patient'
import { CompileHtml, drawLayout } from '../../common/page/markup/drawing'
import { ServicesContext } from '../../common/page/screen'
import { people } from '../../common/records/testRecords'
import type { PrinterServices } from '../../common/uiHelper/print/printerServices'
import { aDesk } from '../testDesk'
import { VisitController } from '../visit/visitController'
import { PrintOptionsController } from './printOptionsController'

it('lets a layout place a pivot table, which says so when the server is out of reach', async () => {
  const { device, page, server } = await aDesk()
  addCases(server.hospital)
  await page.loadPrinter()
  page.session.isBeingPrinted = true
  // Registered before anything is drawn, so the page is emptied even when an expectation below
  // fails.
  onTestFinished(cleanup)
  const template = `<pivot-table patient-uuid="uuid" config='{"obsConcepts": ["Pulse"], "groupBy": "encounters"}'></pivot-table>`
  // Every call mounts another tree beside the earlier one, since cleanup waits for the end of the
  // test.
  const draw = () =>
    render(
      <ServicesContext value={page}>
        <CompileHtml template={template} values={{ uuid: cases.inpatient.uuid }} />
      </ServicesContext>,
    )
  draw()
  await vi.waitFor(() => expect(textsOf('tbody td')).toEqual(['118 !', '104 !', '96', '84']), 10_000)
  // Taken away after the first table has its cells, so only the second draw has to do without it.
  device.loseServer()
  draw()
  await vi.waitFor(() => expect(unshown()).toEqual(['needsServer']), 10_000)
})

it.each([401, 403])("tells the clerk at the desk of no %i that only a card's diagnoses meet", async status => {
  const { page, server } = await aDesk()
  // The listener sits on the page's own http. The caller must still get the rejection, while this
  // listener hears nothing of it.
  const told = vi.fn()
  page.http.onFailure(told)
  server.faults.add({ request: '*/diagnosis/search', status })
  await expect(page.diagnosisService.getDiagnoses(cases.child.uuid)).rejects.toMatchObject({ status })
  expect(told).not.toHaveBeenCalled()
})

it('gives a layout the same name from the patient form as from the visit', async () => {
  const { edit, open, page, server } = await aDesk()
  // The mocked print puts nothing on paper, and its recorded calls keep the data that each layout
  // would get.
  const print = vi.spyOn(await page.loadPrinter(), 'print').mockResolvedValue()
  const patientUuid = people.meena.uuid
  const { form } = await edit(patientUuid)
  await new PrintOptionsController(page, { patient: form.patient }).print({ templateUrl: 'wristband.html' })
  const visit = await open(VisitController, 'patient.visit', { patientUuid })
  const patient = await vi.waitUntil(() => visit.patient)
  // Without a sheet the encounter is undefined, and spreading it below adds no fields.
  const { encounter } = visit.sheet ?? {}
  await new PrintOptionsController(page, { patient, ...encounter }).print({ templateUrl: 'wristband.html' })
  const names = print.mock.calls.map(([, data]) => (data.patient as PatientForm).name)
  expect(names).toEqual([patient.name, patient.name])
  expect(print.mock.calls.map(([, data]) => data.encounterDateTime)).toEqual([undefined, encounter?.encounterDateTime])
  // Tries both uses of an age: the comparison goes through its valueOf, the output reads its
  // years. For a patient under 15 the text would be empty and the expectation would fail.
  const template = '{% if patient.age >= 15 %}{{ patient.age.years }}{% endif %}'
  const { container } = render(
    <ServicesContext value={page}>
      <CompileHtml template={template} values={print.mock.calls[0]?.[1]} />
    </ServicesContext>,
  )
  expect(container.textContent).toBe(String(patient.age?.years))

  const [, documented] =
    /What a card or paper prints.*?```html(.*?)```/s.exec(readFileSync('docs/configuration.md', 'utf8')) ?? []
  // The documented example is followed by one path that layouts should not use, so exactly one
  // complaint is due.
  server.faults.add({ request: '*/card.html', status: 200, body: `${documented}{{ patient.identifier }}` })
  const { markup } = page as unknown as PrinterServices
  const tell = vi.spyOn(page.configFaults, 'tell')
  for (const [, data] of print.mock.calls) {
    const card = await drawLayout(markup, '/card.html', data)
    render(<ServicesContext value={page}>{card}</ServicesContext>)
  }
  // Both prints give the same complaint, which the set counts once. A second reason would mean
  // that the documented example itself uses a path that is complained of.
  const reasons = new Set(tell.mock.calls.map(([reason]) => reason))
  expect([...reasons]).toEqual([expect.stringContaining('write "patient.primaryIdentifier.identifier"')])
})
