// @vitest-environment node
import { expect, it } from 'vitest'
import { anEncounter, anObservation } from '../../records/testRecords'
import { ConsultationMapper } from './consultationMapper'
import { Specimen, type SpecimenRecord } from './specimen'
import { SpecimenMapper } from './specimenMapper'

const sputum = { uuid: 'sputum', name: 'Sputum Sample', shortName: 'Sputum' }
const other = { uuid: 'other', name: 'Other' }
const dateCollected = '2026-03-14T10:00:00'
const tree = (value: unknown) => anObservation('Smear', null, { groupMembers: [anObservation('Grade', value)] })
const saved = { uuid: 's', dateCollected, type: sputum, report: { results: tree('2+') } }

it.each<[SpecimenRecord, boolean, boolean]>([
  [{}, false, true],
  [{ dateCollected }, true, false],
  [{ type: sputum }, true, false],
  [{ identifier: 'S-1' }, true, false],
  [{ sample: { additionalAttributes: tree('Bloody') } }, true, true],
  [{ dateCollected, type: other }, true, false],
  [{ dateCollected, type: other, typeFreeText: 'Pus' }, false, false],
])('tells an incomplete specimen from an empty one: %j', (record, isDirty, isEmpty) => {
  const specimen = new Specimen(record)
  expect([specimen.isDirty(), specimen.isEmpty()]).toEqual([isDirty, isEmpty])
})

it('voids a saved specimen that was emptied, under its earlier date and type, and no other', () => {
  const specimen = new Specimen(saved, [sputum])
  expect([specimen.voidIfEmpty(), new Specimen().voidIfEmpty()]).toEqual([false, false])
  specimen.typeObservation.toggleSelection(sputum)
  specimen.dateCollected = null
  expect(specimen.voidIfEmpty()).toBe(true)
  expect(new SpecimenMapper().mapSpecimenToObservation(specimen)).toMatchObject({
    voided: true,
    type: sputum,
    dateCollected: expect.stringMatching(/^2026-03-14T00:00:00\.000[+-]\d\d:\d\d$/),
    report: { results: { voided: true, groupMembers: [{ voided: true }] } },
  })
})

it('reads the specimens of an encounter, and sends no result that is new and empty', () => {
  const mapper = new SpecimenMapper()
  const consultation = new ConsultationMapper([], [], [], []).map(
    anEncounter({ extensions: { mdrtbSpecimen: [saved] } }),
  )
  expect(consultation.extensions.mdrtbSpecimen).toMatchObject([
    { dateCollected: '2026-03-14', sample: { additionalAttributes: [] } },
  ])
  expect(mapper.mapObservationToSpecimen(saved)).toMatchObject({
    specimenSource: 'Sputum',
    sampleResult: { concept: { name: 'Smear' } },
  })
  const unanswered = new Specimen({ report: { results: anObservation('Smear', '', { uuid: undefined }) } })
  expect(mapper.mapSpecimenToObservation(unanswered).report?.results).toBeUndefined()
})
