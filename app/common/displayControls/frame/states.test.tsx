/*
 * Draws the controls under changing conditions and checks how each load ends: with nothing found,
 * with a failure, for want of the server, or because the device doesn't have the data. controlsFor
 * sorts the controls into three groups, aClinic supplies the page and its server, and unshown()
 * reads the states from the document. Faults added to the server and the loss of it bring about
 * the conditions, and stay until they are lifted or used up. Later tests cover unsent records,
 * prints and configured markup.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { CustomDisplayControl } from '../custom/CustomDisplayControl'
import { ZanvikDiagnosis } from '../diagnosis/ZanvikDiagnosis'
import { ZkDocuments } from '../documents/ZkDocuments'
import { ObsToObsFlowSheet } from '../flowSheet/ObsToObsFlowSheet'
import { FormsTable } from '../forms/FormsTable'
import { ObservationGraph } from '../graph/ObservationGraph'
import { InvestigationResults } from '../labResults/InvestigationResults'
import { LatestObs } from '../observation/LatestObs'
import { ZanvikObservation } from '../observation/ZanvikObservation'
import { OrdersControl } from '../orders/OrdersControl'
import { PacsOrders } from '../orders/PacsOrders'
import { PivotTable } from '../pivotTable/PivotTable'
import { ChronicTreatmentChart } from '../regimen/ChronicTreatmentChart'
import { DrugOrderDetails } from '../regimen/DrugOrderDetails'
import { TreatmentData } from '../treatment/TreatmentData'
import { AdmissionDetails } from '../visits/AdmissionDetails'
import { Disposition } from '../visits/Disposition'
import { VisitsTable } from '../visits/VisitsTable'
import { ControlDialog } from './ControlDialog'
import { aClinic, longTerm, textsOf, unshown } from './testControls'

/** Every control for one patient, by where a device gets its answer. */
function controlsFor(patientUuid: string) {
  const patient = { uuid: patientUuid }
  const section = { dashboardConfig: { templateName: 'Vitals', drugs: ['Metformin'] } }
  const graph = { config: { yAxisConcepts: ['Fundal Height'], xAxisConcept: 'Age' } }
  // The groups have 6, 6 and 5 controls. The counts below rest on this: 17 for all together, 6 for
  // the server's, and 9 for the last group with four more. A control added here changes them.
  return {
    store: (
      <>
        <ZanvikObservation patient={patient} config={{ conceptNames: ['Pulse'] }} />
        <ZanvikDiagnosis patientUuid={patientUuid} />
        <InvestigationResults params={{ patientUuid }} />
        <TreatmentData params={{ patientUuid }} />
        <VisitsTable patientUuid={patientUuid} />
        <ObservationGraph params={graph} patientUuid={patientUuid} />
      </>
    ),
    server: (
      <>
        <PivotTable patientUuid={patientUuid} config={{ obsConcepts: ['Pulse'] }} />
        <ChronicTreatmentChart patient={patient} section={section} isOnDashboard />
        <Disposition patientUuid={patientUuid} params={{ numberOfVisits: 2 }} />
        <OrdersControl patient={patient} section={{}} orderType="Radiology Order" />
        <PacsOrders patient={patient} section={{}} orderType="Radiology Order" />
        <FormsTable patient={patient} section={{}} />
      </>
    ),
    nowhere: (
      <>
        <ObsToObsFlowSheet patient={patient} section={section} isOnDashboard />
        <DrugOrderDetails patient={patient} section={{}} />
        <ZkDocuments patient={patient} encounterType="RADIOLOGY" />
        <ZanvikObservation patient={patient} config={{ encounterUuid: 'unknown' }} />
        <ZanvikObservation patient={patient} enrollment="unknown" />
      </>
    ),
  }
}

/**
 * Comparing with such a list checks the number of notes as well as their state.
 */
const times = (count: number, state: string) => Array(count).fill(state)

it('says in a dialog of "all" prescriptions, lab results or findings how far back they go', async () => {
  const { show } = await aClinic('online')
  const range = { patientUuid: longTerm.uuid, numberOfVisits: 2 }
  const controls = (
    <>
      <TreatmentData params={range} />
      <InvestigationResults params={range} />
      <ZanvikObservation patient={longTerm} config={{ conceptNames: ['Pulse'], numberOfVisits: 2 }} />
    </>
  )
  // Two visits give the plural key; one visit would give ONLY_LATEST_VISIT_KEY, which this filter
  // passes over.
  const told = () => textsOf('p.sentence').filter(text => text === 'ONLY_LATEST_VISITS_KEY')
  await show(controls)
  expect(told()).toEqual([])
  await show(
    <ControlDialog title="All" onClose={() => undefined}>
      {controls}
    </ControlDialog>,
  )
  expect(told()).toHaveLength(3)
})

it('says "none" only for a real answer with nothing in it', async () => {
  const { server, show } = await aClinic('online')
  const { store, server: direct, nowhere } = controlsFor('never-seen')
  // Copies the long-term patient under another uuid, which wins because it comes after the spread.
  // The patient is thus there, but nothing is recorded under the new uuid.
  server.hospital.changePatient({ ...server.hospital.patients.find(longTerm.uuid), uuid: 'never-seen' } as never)
  const all = (
    <>
      {store} {direct} {nowhere}
    </>
  )
  await show(all)
  expect(unshown()).toEqual(times(17, 'empty'))
  // Observations, lab results, treatments and dispositions may well stand in older visits.
  expect(textsOf('.load-note').flatMap(text => text.match(/ONLY_LATEST_\w+/) ?? [])).toEqual([
    ...times(3, 'ONLY_LATEST_VISIT_KEY'),
    'ONLY_LATEST_VISITS_KEY',
  ])
  // Just one control was given an enrollment, and its note must speak of that instead of a number
  // of visits.
  expect(textsOf('.load-note').filter(text => text.includes('ONLY_ENROLMENT_KEY'))).toHaveLength(1)
  // Adding a fault returns the function that lifts it. It is called before the next fault is
  // added, so that each drawing meets one condition.
  const mend = server.faults.add({ request: '*', status: 500 })
  await show(all)
  expect(unshown()).toEqual(times(17, 'failed'))
  mend()
  // An answer with status 200 but a body of another shape must count as a failure, not as an empty
  // record.
  const gateway = server.faults.add({ request: '*', status: 200, body: { message: 'Try later' } })
  await show(all)
  expect(unshown()).toEqual(times(17, 'failed'))
  gateway()
  // A cut connection, unlike an answer with an error, is told as a need for the server.
  server.faults.add({ request: '*', cut: true })
  await show(all)
  expect(unshown()).toEqual(times(17, 'needsServer'))
})

it.each(['chrome-app', 'android'] as const)(
  'tells on %s what needs the server from what the device never has',
  async platform => {
    const { device, settled, show } = await aClinic(platform)
    const { store, server, nowhere } = controlsFor(longTerm.uuid)
    const backInReach = device.loseServer()
    await show(store)
    // One note for six controls: the other five have something to show without the server.
    expect(unshown()).toEqual(['empty'])
    await show(
      <>
        {nowhere}
        <AdmissionDetails patientUuid={longTerm.uuid} />
        <ZanvikObservation patient={longTerm} />
        <LatestObs patientUuid={longTerm.uuid} conceptNames={['Not stored']} />
        <ObservationGraph
          patientUuid={longTerm.uuid}
          params={{ config: { yAxisConcepts: ['Not stored'], xAxisConcept: 'Age' } }}
        />
      </>,
    )
    // Whether anybody knows the concept of the last two, only the server could say.
    expect(unshown()).toEqual(times(9, 'notOnDevice'))
    await show(server)
    expect(unshown()).toEqual(times(6, 'needsServer'))
    backInReach()
    for (const again of screen.getAllByRole('button', { name: 'TRY_AGAIN_KEY' })) fireEvent.click(again)
    await settled()
    // Of the six controls tried again, four now show data and two have a real, empty answer.
    expect(unshown()).toEqual(['empty', 'empty'])
  },
)

it('says on a device that what it has not sent yet is missing from what only the server tells', async () => {
  const { device, page, server, settled, show } = await aClinic('chrome-app')
  const controls = controlsFor(longTerm.uuid)
  // match gives null when nothing is found, hence the empty list.
  const notes = (text: string) => text.match(/UNSENT_IS_MISSING_KEY/g) ?? []
  expect(notes((await show(controls.server)).text)).toEqual([])
  await page.encounterService.create({ patientUuid: longTerm.uuid })
  expect(notes((await show(controls.server)).text)).toHaveLength(6)
  // The visits alone: today's begins at the server.
  expect(notes((await show(controls.store)).text)).toHaveLength(1)
  // One cut for each of the six controls. Without an answer there is nothing that an unsent record
  // could be missing from, so no note is due. The fault is then used up, and the synchronisation
  // gets through.
  server.faults.add({ request: '*', cut: true, times: 6 })
  expect(notes((await show(controls.server)).text)).toEqual([])
  await device.synchronise()
  for (const again of screen.getAllByRole('button', { name: 'TRY_AGAIN_KEY' })) fireEvent.click(again)
  await settled()
  // Reads the body, because the text that show() returned dates from before the second try.
  expect([unshown(), notes(document.body.textContent ?? '')]).toEqual([['empty', 'empty'], []])
})

it('leaves an empty section out of a print, but never one that could not be read', async () => {
  const { device, show } = await aClinic('online')
  const diagnoses = <ZanvikDiagnosis patientUuid="never-seen" config={{ title: 'Diagnoses' }} />
  expect((await show(diagnoses, { printed: true })).text).toBe('')
  device.loseServer()
  expect((await show(diagnoses, { printed: true })).text).toContain('Diagnoses LOAD_NEEDS_SERVER_KEY')
})

it("draws configured markup again without asking again, and never takes a patient's data for markup", async () => {
  const { asked, show } = await aClinic('online')
  const template = `{% if enrollment %}<b>Enrolled</b>{% endif %}<p>{{ patient.name }}</p><p>{{ patient.isInsured | booleanFilter }}</p>
    <zanvik-diagnosis patient-uuid="patient.uuid" config='{"title": "Known"}' show-latest-diagnosis="true"></zanvik-diagnosis>`
  // The name holds both a control's tag and an expression in braces. Both must appear letter for
  // letter.
  const name = '<visits-table></visits-table>{{ config }}'
  const section = (enrollment?: string) => (
    <CustomDisplayControl
      config={{ template }}
      patient={{ ...longTerm, name, isInsured: true }}
      enrollment={enrollment}
    />
  )
  const { text, redraw } = await show(section())
  expect(text).toContain(`${name} Yes Known Initial Current Diabetes Mellitus`)
  // redraw keeps what is mounted, where show() would clear it and load again. The config is a new
  // object here, yet the diagnosis must still be there at once, without waiting, and the search
  // have been asked only once.
  redraw(section('enrolment'))
  expect(screen.getByText('Enrolled')).toBeTruthy()
  expect(screen.getByText('Diabetes Mellitus')).toBeTruthy()
  expect(asked('/diagnosis/search')).toHaveLength(1)
})
