/*
 * Gives controls settings that name a concept, drug, order type, section type or file that isn't
 * there, and checks that they end as 'failed' with a message that tells where the wrong name
 * stands. Settings pass through notePlaces before a control reads them, and the expected messages
 * carry the file and the path noted there. The state comes from unshown(), which reads the notes
 * in the document, and the messages from the messaging service of the page. Names that exist but
 * have no data are the counterpart: these must end as 'empty'.
 */
import { expect, it } from 'vitest'
import { notePlaces } from '../../util/settingPlaces'
import { CustomDisplayControl } from '../custom/CustomDisplayControl'
import { Section } from '../dashboard/section'
import { UnknownSection } from '../dashboard/UnknownSection'
import { ObsToObsFlowSheet } from '../flowSheet/ObsToObsFlowSheet'
import { ObservationGraph } from '../graph/ObservationGraph'
import { ZanvikObservation } from '../observation/ZanvikObservation'
import { OrdersControl } from '../orders/OrdersControl'
import { OrdersController } from '../orders/ordersController'
import { PivotTable } from '../pivotTable/PivotTable'
import { ChronicTreatmentChart } from '../regimen/ChronicTreatmentChart'
import { DrugOrderDetails } from '../regimen/DrugOrderDetails'
import { aClinic, child, inpatient, longTerm, textsOf, unshown } from './testControls'

const settings = {
  vitals: { conceptNames: ['Pulze'] },
  graph: { yAxisConcepts: ['Pulze'], xAxisConcept: 'Age' },
  table: { obsConcepts: ['Pulze'] },
  sheet: { templateName: 'Pulze' },
  orders: { conceptNames: ['Pulze'] },
  films: { title: 'X-rays' },
  growth: { yAxisConcepts: ['Weight'], referenceData: 'grwth.csv' },
}
// The key of each part becomes the start of its path: conceptNames within vitals is told as
// "clinical/dashboard.json: vitals.conceptNames". The controls are handed these same objects.
notePlaces(settings, 'clinical/dashboard.json')

const patientUuid = longTerm.uuid
/**
 * Each key is both the title of a test and the path expected at the end of the message, so it has
 * to agree with the settings above.
 */
const controls = {
  'vitals.conceptNames': <ZanvikObservation patient={longTerm} config={settings.vitals} />,
  'graph.yAxisConcepts': <ObservationGraph patientUuid={patientUuid} params={{ config: settings.graph }} />,
  'table.obsConcepts': <PivotTable patientUuid={patientUuid} config={settings.table} />,
  'sheet.templateName': (
    <ObsToObsFlowSheet patient={longTerm} section={{ dashboardConfig: settings.sheet }} isOnDashboard />
  ),
  'orders.conceptNames': (
    <OrdersControl patient={inpatient} orderType="Radiology Order" section={{}} config={settings.orders} />
  ),
}

it.each(Object.entries(controls))(
  'names a misspelt concept, and never says that there is none: %s',
  async (key, control) => {
    const { page, show } = await aClinic('online')
    expect((await show(control)).text).toContain('CONCEPTS_UNKNOWN_KEY')
    expect(unshown()).toEqual(['failed'])
    // The whole list is compared, so a second message about the same name would fail too.
    expect(page.messagingService.messages.error.map(({ value }) => value)).toEqual([
      `Incorrect Configuration:  There is no concept "Pulze", in clinical/dashboard.json: ${key}`,
    ])
  },
)

it.each(['chrome-app', 'android'] as const)(
  'leaves it to the server on %s whether there are the drugs and X-rays that it answers for',
  async platform => {
    const { page, show } = await aClinic(platform)
    const controls = (drug: string, film: string) => {
      // One section serves both the chart and DrugOrderDetails, so it holds the drug under two
      // settings. It is made anew for each call, and its place noted each time.
      const section = { dashboardConfig: { drugs: [drug], drugConceptSet: drug } }
      notePlaces(section, 'clinical/dashboard.json', ['drugs'])
      return (
        <>
          <ChronicTreatmentChart patient={child} section={section} isOnDashboard />
          <PivotTable patientUuid={child.uuid} config={{ drugConcepts: [drug] }} />
          <OrdersControl patient={child} orderType="Radiology Order" section={{}} config={{ conceptNames: [film] }} />
          <DrugOrderDetails patient={child} section={section} />
        </>
      )
    }
    await show(controls('Metformin', 'X-Ray Knee'))
    // The states stand in the order of the controls. The first three have a real answer with
    // nothing in it, while DrugOrderDetails has no answer on a device.
    expect(unshown()).toEqual(['empty', 'empty', 'empty', 'notOnDevice'])
    expect(page.messagingService.messages.error).toEqual([])
    await show(controls('Metformine', 'X-Ray Kne'))
    // With a misspelt name even the last control turns from 'notOnDevice' to 'failed': a wrong
    // setting outweighs a lack of data on the device.
    expect(unshown()).toEqual(['failed', 'failed', 'failed', 'failed'])
    expect(page.messagingService.messages.error[0]?.value).toContain('no concept "Metformine", in clinical/dashboard')
  },
)

it('says in its place that a section has no known type, and names it', async () => {
  const { page, show } = await aClinic('online')
  const { text } = await show(<UnknownSection section={Section.create({ title: 'Pictures', type: 'xray' })} />)
  expect([text, unshown()]).toEqual(['Pictures PART_NOT_SHOWN_KEY', ['failed']])
  expect(page.messagingService.messages.error[0]?.value).toContain('There is no section type "xray"')
})

it('names a missing file of curves on every platform', async () => {
  for (const platform of ['online', 'chrome-app'] as const) {
    const { page, show } = await aClinic(platform)
    await show(<ObservationGraph patientUuid={patientUuid} params={{ config: settings.growth }} />)
    // Only the latest message is compared, and each platform has a page of its own.
    expect([unshown(), page.messagingService.messages.error.at(-1)?.value]).toEqual([
      ['failed'],
      expect.stringContaining('There is no file grwth.csv, in clinical/dashboard.json: growth.referenceData'),
    ])
  }
})

it('shows no orders of other types for one that is misspelt', async () => {
  const { page } = await aClinic('online')
  // Runs the controller without drawing anything. The films settings have no orderType themselves;
  // the path films.orderType comes from the place noted for the section and the name of the
  // setting.
  const { orders } = new OrdersController(page, { patient: inpatient, orderType: 'Radiolgy', section: settings.films })
  await orders.run()
  const [told] = page.messagingService.messages.error
  expect([orders.state, told?.value]).toEqual([
    'failed',
    expect.stringContaining('no order type "Radiolgy", in clinical/dashboard.json: films.orderType'),
  ])
})

it.each(['online', 'chrome-app', 'android'] as const)(
  'takes no notice of capitals on %s, and tells a misspelt name beside what there is',
  async platform => {
    const { show } = await aClinic(platform)
    const config = { conceptNames: ['pulse', 'TEMPERATURE', 'Pulze'], numberOfVisits: 20 }
    const { text } = await show(<ZanvikObservation patient={longTerm} config={config} />)
    // Two of the three names are found in spite of their capitals. Their values must still be
    // drawn, with the note about "Pulze" after them.
    expect(text).toMatch(/Pulse .* Temperature .*CONCEPTS_UNKNOWN_KEY/)
    expect(unshown()).toEqual(['failed'])
    await show(<ZanvikObservation patient={longTerm} config={{ conceptNames: ['fundal height'] }} />)
    // A known concept without a value for this patient is 'empty', which shows that the capitals
    // alone don't make a name unknown.
    expect(unshown()).toEqual(['empty'])
  },
)

const diagnoses = (attributes: string) => `<zanvik-diagnosis ${attributes}></zanvik-diagnosis>`

// Each row has a template and either a text that it must draw or a part of the message that it
// must cause. The first two rows write the same patient as a plain expression and in braces; both
// are accepted.
it.each([
  [diagnoses('patient-uuid="patient.uuid"'), 'Pneumonia'],
  [diagnoses('patient-uuid="{{ patient.uuid }}"'), 'Pneumonia'],
  [diagnoses('patient-uuid="patient.uid"'), 'no value for patient-uuid="patient.uid" of <zanvik-diagnosis>'],
  [diagnoses('patient-uuid="patientUuid"'), 'no value for patient-uuid="patientUuid"'],
  [diagnoses('patient-uuid="patient.uuid" visit-uuid="visitUuid"'), 'no value for visit-uuid="visitUuid"'],
  [diagnoses(''), '<zanvik-diagnosis> names no patient'],
  ['<treatment-data params="{}"></treatment-data>', '<treatment-data> names no patient'],
  [
    '<latest-obs patient-uuid="patient.uuid" concept-names="Weight"></latest-obs>',
    'A list is expected: concept-names of <latest-obs>',
  ],
  [
    `<zanvik-observation patient="patient" config='{ "conceptNames": "Weight" }'></zanvik-observation>`,
    'A list is expected in conceptNames: config of <zanvik-observation>',
  ],
  ['<zanvik-diagnoses></zanvik-diagnoses>', 'no control <zanvik-diagnoses>'],
])('answers in %s for the patient that it names, or says that it cannot', async (template, expected) => {
  const { page, show } = await aClinic('online')
  const config = { template }
  notePlaces(config, 'clinical/dashboard.json', ['notes', 'config'])
  const { text } = await show(<CustomDisplayControl config={config} patient={inpatient} />)
  const [fault] = page.messagingService.messages.error.map(({ value }) => value)
  // A message goes before the drawn text, so a row that expects "Pneumonia" also fails when there
  // is an unexpected fault.
  expect(fault ?? text).toContain(expected)
  // A fault leaves exactly one note in place of the control, and a good template leaves none.
  expect(textsOf('.load-note')).toEqual(fault ? ['PART_NOT_SHOWN_KEY'] : [])
  if (fault) expect(fault).toMatch(/in clinical\/dashboard.json: notes.config$/)
})
