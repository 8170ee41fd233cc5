// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { Diagnosis } from './diagnosis'
import { DiagnosisMapper } from './diagnosisMapper'

const fever = { uuid: 'fever', name: 'Fever' }

describe('a row that a clinician fills in', () => {
  it.each([
    ['blank', new Diagnosis(''), { answer: true, order: true, certainty: true, empty: true }],
    [
      'typed but not chosen',
      new Diagnosis({ name: 'Fevr' }, 'PRIMARY', 'PRESUMED'),
      { answer: false, order: true, certainty: true, empty: false },
    ],
    [
      'chosen without order and certainty',
      new Diagnosis(fever),
      { answer: true, order: false, certainty: false, empty: false },
    ],
    [
      'complete',
      new Diagnosis(fever, 'SECONDARY', 'CONFIRMED'),
      { answer: true, order: true, certainty: true, empty: false },
    ],
  ])('%s', (_, row, expected) => {
    expect({
      answer: row.isValidAnswer(),
      order: row.isValidOrder(),
      certainty: row.isValidCertainty(),
      empty: row.isEmpty(),
    }).toEqual(expected)
  })

  it('accepts free text, and asks again once the name is edited', () => {
    const row = new Diagnosis({ ...fever }, 'PRIMARY')
    row.clearCodedAnswerUuid()
    expect([row.isValidAnswer(), fever.uuid]).toEqual([false, 'fever'])
    row.setAsNonCodedAnswer()
    expect(row.isValidAnswer()).toBe(true)
    expect(row.getDisplayName()).toBe('Fever')
    expect([row.isPrimary(), row.isSecondary()]).toEqual([true, false])
  })
})

describe('mapping saved diagnoses', () => {
  const mapper = new DiagnosisMapper('RULED OUT')
  const records = [
    { codedAnswer: fever, encounterUuid: 'now', existingObs: 'o1' },
    {
      encounterUuid: 'earlier',
      existingObs: 'o2',
      freeTextAnswer: 'Tired',
      diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' },
    },
    {
      codedAnswer: fever,
      encounterUuid: 'long ago',
      existingObs: 'o3',
      firstDiagnosis: { codedAnswer: fever, certainty: 'PRESUMED' },
    },
  ]

  it('marks what was ruled out, and can take the mark away for the save', () => {
    const [, tired, old] = mapper.mapDiagnoses(records)
    expect(tired).toMatchObject({ diagnosisStatus: 'RULED OUT', codedAnswer: {} })
    expect(old?.firstDiagnosis?.getDisplayName()).toBe('Fever')
    expect(tired?.toRecord()).toMatchObject({
      diagnosisStatus: 'RULED OUT',
      diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' },
      existingObs: 'o2',
    })
    if (tired) tired.diagnosisStatus = undefined
    expect(tired?.toRecord()).toMatchObject({ diagnosisStatus: null, diagnosisStatusConcept: null })
  })

  it('tells past from current ones, and keeps the link to the earlier observation however often it runs', () => {
    const all = mapper.mapDiagnoses(records)
    mapper.mapPastDiagnosis(all, 'now')
    expect(
      mapper.mapPastDiagnosis(all, 'now').map(({ existingObs, previousObs }) => [existingObs, previousObs]),
    ).toEqual([
      [null, 'o2'],
      [null, 'o3'],
    ])
    expect(mapper.mapSavedDiagnosesFromCurrentEncounter(all, 'now')).toEqual([
      expect.objectContaining({ existingObs: 'o1', inCurrentEncounter: true }),
    ])
  })
})
