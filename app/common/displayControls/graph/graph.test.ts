/*
 * These tests follow a graph from raw observations to lines, first through GraphModel and
 * ObservationGraphReference alone, then through GraphController on a sandbox clinic. The helper
 * builds observations that differ in name, value, time and unit, since these decide which line a
 * point joins and where it lies. The clinic tests run the controller's load and read its value,
 * its rejection or the messages told to the user. The last one saves an unsent form value first
 * and expects the graph to include it.
 */
import { expect, it } from 'vitest'
import { conceptNamed } from '../../../../sandbox/server/hospital/dictionary'
import { aForm, anObs, aSection } from '../../../components/zanvik-form-controls/src/testForms'
import type { ObservationRecord } from '../../records/encounter'
import { anObservation } from '../../records/testRecords'
import { aClinic, child, longTerm } from '../frame/testControls'
import { GraphController } from './graphController'
import { GraphModel } from './graphModel'
import { type GraphSettings, ObservationGraphConfig } from './observationGraphConfig'
import { ObservationGraphReference } from './observationGraphReference'

/**
 * The name also serves as the concept's uuid, and the date is fixed, so that two observations
 * belong together just when their times are the same instant.
 */
const measured = (name: string, value: unknown, time: string, units = 'kg') =>
  anObservation(name, value, { concept: { uuid: name, name, units }, observationDateTime: `2026-03-01T${time}` })

it('draws a line for each concept and unit, from left to right, with 0 but without what has no x', () => {
  // Weight 0 at 10:00Z meets Height 80, because 15:30+0530 is the same instant, and 12 at 11:00Z
  // meets Height 90. The 13 at 12:00Z has no Height beside it and is dropped. The value in lb gets
  // a line of its own, and "weight" joins "Weight" in spite of its case.
  const observations = [
    measured('weight', 12, '11:00Z'),
    measured('Weight', 0, '10:00Z'),
    measured('Weight', 24, '10:00Z', 'lb'),
    measured('Weight', 13, '12:00Z'),
    measured('Height', 80, '15:30+0530', 'cm'),
    measured('Height', 90, '11:00Z', 'cm'),
  ]
  const config = new ObservationGraphConfig({ yAxisConcepts: ['Weight'], xAxisConcept: 'Height' })
  // The points are expected in order of Height, although the observation for 90 comes first in the
  // input.
  expect(GraphModel.create(observations, undefined, config)).toMatchObject([
    {
      name: 'Weight',
      units: 'kg',
      values: [
        { Height: 80, Weight: 0 },
        { Height: 90, Weight: 12 },
      ],
    },
    { name: 'Weight', units: 'lb', values: [{ Height: 80, Weight: 24 }] },
  ])
})

it('takes the reference rows of the same gender, up to a month beyond the age', () => {
  const config = new ObservationGraphConfig({ yAxisConcepts: ['Weight'], referenceData: 'growth.csv' })
  // At 24 months the limit is 25: the row for 25 stays, the one for 26 is too old, and the one for
  // 24 is of the other gender. The column "AGE" is found in spite of its case, but its values are
  // keyed "Age".
  const reference = (csv: string) => new ObservationGraphReference(csv, config, 'F', 24, 'kg')
  expect(
    reference('AGE,P50,gender\r\n24,11,M\r\n25,12,F\r\n26,13,F\r\n').createObservationGraphReferenceLines(),
  ).toMatchObject([{ name: 'P50', reference: true, unit: 'kg', values: [{ Age: '25', P50: '12' }] }])
  expect(() => reference('Age,P50').validate()).toThrow(
    'Gender column is not defined in reference lines csv: growth.csv',
  )
  // Without commas this header is one single column, so the message must name the separator and
  // not a missing Age column.
  expect(() => reference('Age;Gender;P50').validate()).toThrow('parted by commas, not by ";", in growth.csv')
})

it.each(['online', 'android'] as const)(
  'makes the same growth chart twice on %s, and refuses what cannot be drawn',
  async platform => {
    const { page } = await aClinic(platform)
    // Each call makes a new controller from settings that may be shared, which is how a change
    // leaking into them would show up in the second graph.
    const graphOf = async (config: GraphSettings, patientUuid = child.uuid) => {
      const { graph } = new GraphController(page, { params: { title: 'Growth', config }, patientUuid })
      await graph.run()
      return graph.value
    }
    const growth = {
      yAxisConcepts: ['Weight'],
      xAxisConcept: 'observationDateTime',
      referenceData: 'growthChartReference.csv',
    }
    // The settings ask for observationDateTime, yet reference data turns the x axis to Age. If the
    // curve names were added to the shared array itself, the second graph would list P3, P50 and
    // P97 twice.
    for (const graph of [await graphOf(growth), await graphOf(growth)]) {
      expect(graph?.config).toMatchObject({ xAxisConcept: 'Age', yAxisConcepts: ['Weight', 'P3', 'P50', 'P97'] })
      expect(graph?.lines[0]?.values.map(({ Age }) => Math.round(Number(Age)))).toEqual([1, 3, 6, 9, 12, 16, 20, 24])
    }
    // Reference data applies to a single y concept. With two it is ignored, so the x axis stays as
    // configured and there are two lines without curves.
    const two = await graphOf({ ...growth, yAxisConcepts: ['Weight', 'Height'] })
    expect([two?.config.xAxisConcept, two?.lines.length]).toEqual(['observationDateTime', 2])
    const three = { xAxisConcept: 'Age', yAxisConcepts: ['Pulse', 'Temperature', 'Systolic'] }
    await expect(graphOf(three, longTerm.uuid)).rejects.toThrow('more than 2 units')
    // A missing axis makes the load end without a value and tells a message, whereas too many
    // units or a concept of the wrong datatype make it reject.
    expect([await graphOf({}), await graphOf({ yAxisConcepts: ['Weight'] })]).toEqual([undefined, undefined])
    expect(page.messagingService.messages.error.map(({ value }) => value)).toEqual([
      expect.stringContaining('y axis not defined for graph: Growth'),
      expect.stringContaining('x axis not defined for graph: Growth'),
    ])
    await expect(graphOf({ ...growth, yAxisConcepts: ['Posture'] })).rejects.toThrow(
      "Concept 'Posture''s datatype is not Numeric.",
    )
  },
)

it('puts an unsent value on the line of its unit, also when its form names the unit on the control alone', async () => {
  const { device, page } = await aClinic('chrome-app')
  const concept = { name: 'Weight', uuid: conceptNamed('Weight').uuid }
  // The unit is given on the control and not on its concept, so the saved observation must take it
  // from there to be drawn on the kg line.
  const weight = anObs(2, 'Numeric', { concept, units: 'kg', lowNormal: 2 })
  const resources = [{ value: JSON.stringify(aForm([aSection(1, [weight])])) }]
  await device.store.insertForm({ uuid: 'scales', name: 'Scales', version: '2', resources })
  const { container } = await page.formDefinitions.open(
    { formUuid: 'scales', formName: 'Scales', formVersion: '2' },
    { observations: [] },
  )
  const { form, data } = container.getState()
  form.onValueChanged(data.children?.[0]?.children?.[0]?.key ?? '', { value: '12.5' })
  const observations = container.getValue().observations as unknown as ObservationRecord[]
  await page.encounterService.create({ patientUuid: child.uuid, observations })
  const config = { yAxisConcepts: ['Weight'], xAxisConcept: 'observationDateTime' }
  const { graph } = new GraphController(page, { params: { config }, patientUuid: child.uuid })
  await graph.run()
  // Points are sorted by time, so the value just saved is the last one.
  expect(graph.value?.lines.map(({ units, values }) => [units, Number(values.at(-1)?.Weight)])).toEqual([['kg', 12.5]])
  expect(observations[0]?.concept.lowNormal).toBe(2)
})
