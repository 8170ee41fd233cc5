import { describe, expect, it } from 'vitest'
import type { ObservationRecord } from '../records/encounter'
import { ConceptMapper } from './conceptMapper'
import { EncounterConfig } from './encounterConfig'
import { getHintForNumericConcept } from './numericHint'
import { ObservationMapper } from './observationMapper'
import { ObservationValueMapper } from './observationValueMapper'

describe('concepts of the dictionary', () => {
  const names = [{ name: 'Temperature' }, { name: 'Temp', conceptNameType: 'SHORT' }]
  const concept = {
    uuid: 'c1',
    name: { name: 'Temperature' },
    names,
    datatype: { name: 'Numeric' },
    conceptClass: { name: 'Misc' },
    hiNormal: 37,
  }

  it('are mapped once', () => {
    const mapper = new ConceptMapper()
    const mapped = mapper.map(concept)
    expect(mapped).toMatchObject({
      name: 'Temperature',
      shortName: 'Temp',
      displayString: 'Temp',
      dataType: 'Numeric',
      conceptClass: 'Misc',
      hiNormal: 37,
    })
    expect(mapper.map(mapped)).toBe(mapped)
    expect(mapper.map(null)).toBeNull()
    expect(mapper.map({ uuid: 'c2', name: { name: 'Note' } })).toMatchObject({
      shortName: null,
      displayString: 'Note',
      dataType: null,
      description: null,
    })
  })

  it('come with the observations of any depth', () => {
    const leaf = { uuid: 'o3', concept, value: 38, obsDatetime: '2026-12-25' }
    const group = { uuid: 'o1', concept, groupMembers: [{ uuid: 'o2', concept, groupMembers: [leaf] }] }
    expect(new ObservationMapper().map(group).groupMembers?.[0]?.groupMembers?.[0]).toMatchObject({
      concept: { name: 'Temperature' },
      value: 38,
      observationDateTime: '2026-12-25',
      groupMembers: [],
    })
  })
})

describe('groups that hold one answer with its companions', () => {
  const member = (name: string, conceptClass: string, dataType: string, value: unknown): ObservationRecord => ({
    concept: {
      uuid: name,
      name,
      conceptClass,
      dataType,
      units: dataType === 'Numeric' ? '°C' : undefined,
      hiNormal: 37,
    },
    value,
  })
  const temperature = member('Temperature', 'Misc', 'Numeric', 38.5)
  const complaint = member('Complaint', 'Misc', 'Coded', { uuid: 'f', name: 'Fever' })
  const freeText = member('Other complaint', 'Misc', 'Text', 'Feels hot')
  const duration = member('Duration', 'Duration', 'Numeric', 3)
  const abnormal = member('Abnormal', 'Abnormal', 'Boolean', true)
  const folded = (groupMembers: ObservationRecord[], changes: Partial<ObservationRecord> = {}) => {
    const group = { ...member('Data', 'Concept Details', 'N/A', undefined), groupMembers, ...changes }
    const observation = {
      ...member('History', 'Misc', 'N/A', undefined),
      groupMembers: [{ ...member('Set', 'Misc', 'N/A', undefined), groupMembers: [group] }],
    }
    return new ObservationMapper().preProcessObs(observation).groupMembers[0]?.groupMembers[0]
  }

  it.each([
    [
      'a number with its mark',
      [temperature, abnormal],
      { value: 38.5, isAbnormal: true, abnormal: true, hiNormal: 37, units: '°C', concept: { name: 'Temperature' } },
    ],
    [
      'a coded answer with a duration',
      [complaint, duration],
      { value: 'Fever', duration: 3, concept: { name: 'Data' } },
    ],
    ['a free text with a duration', [freeText, duration], { value: 'Feels hot', duration: 3 }],
    ['a coded answer alone', [complaint, abnormal], { value: { name: 'Fever' } }],
    ['the mark that nobody knows it', [member('Unknown', 'Unknown', 'Boolean', true)], { unknown: true }],
    [
      'what was not taken back',
      [
        { ...temperature, voided: true },
        { ...temperature, value: 39 },
      ],
      { value: 39 },
    ],
  ])('become %s', (_, members, expected) => {
    expect(folded(members)).toMatchObject({ ...expected, groupMembers: [] })
  })

  it.each([
    [[complaint], complaint.value],
    [[freeText, duration], 'Feels hot'],
    [[freeText, complaint, duration], 'Fever'],
    [[member('Unknown', 'Unknown', 'Boolean', true)], undefined],
  ])('show what their members say now, and not what they were first saved with', (members, value) => {
    expect(folded(members, { value: 'Cough' })?.value).toEqual(value)
  })

  it('keep their own value and label', () => {
    expect(folded([duration], { value: 'Cough', label: 'Complaints' })).toMatchObject({
      value: 'Cough',
      concept: { name: 'Complaints' },
    })
  })

  it('are left alone at the top, and without members', () => {
    const top = { ...member('Data', 'Concept Details', 'N/A', undefined), groupMembers: [temperature] }
    expect(new ObservationMapper().preProcessObs(top).groupMembers).toEqual([temperature])
    expect(new ObservationMapper().preProcessObs(undefined)).toBeUndefined()
  })
})

it.each([
  ['Date', '2017-03-05', '5-Mar-2017'],
  ['Datetime', '2017-03-05T15:07:00', '05 Mar 17 3:07 pm'],
  ['Datetime', undefined, ''],
  ['Boolean', false, 'No'],
  ['Coded', { name: 'Fever', shortName: 'F' }, 'F'],
  ['Coded', { name: { name: 'Fever' } }, 'Fever'],
  ['Coded', { name: { display: 'Fever' } }, 'Fever'],
  ['Coded', undefined, undefined],
  ['constructor', { name: 'Fever' }, 'Fever'],
  ['Text', 'abc', 'abc'],
  ['Numeric', 0, 0],
])('shows the value of a %s observation: %j', (dataType, value, expected) => {
  expect(ObservationValueMapper.map({ concept: { dataType }, value })).toBe(expected)
})

it('shows all answers of a multi-select observation', () => {
  expect(
    ObservationValueMapper.map({
      isMultiSelect: true,
      concept: { dataType: 'Coded' },
      getValues: () => ['Fever', 'Cough'],
    }),
  ).toBe('Fever, Cough')
})

it.each([
  [{ lowNormal: 0, hiNormal: 5 }, '(0 - 5)'],
  [{ lowNormal: 0, hiNormal: null }, '(> 0)'],
  [{ hiNormal: 5 }, '(< 5)'],
  [{}, ''],
  [null, undefined],
])('hints at the range %j', (concept, hint) => {
  expect(getHintForNumericConcept(concept)).toBe(hint)
})

it('finds encounter and visit types by name', () => {
  const config = Object.assign(new EncounterConfig(), {
    encounterTypes: { Consultation: 'e1', ADMISSION: 'e2', 'VALIDATION NOTES': 'e3' },
    visitTypes: { OPD: 'v1', IPD: 'v2' },
  })
  expect([
    config.getConsultationEncounterTypeUuid(),
    config.getAdmissionEncounterTypeUuid(),
    config.getValidationEncounterTypeUuid(),
    config.getPatientDocumentEncounterTypeUuid(),
  ]).toEqual(['e1', 'e2', 'e3', undefined])
  expect([config.getVisitTypeByUuid('v2'), config.getVisitTypeByUuid('v3')]).toEqual([
    { name: 'IPD', uuid: 'v2' },
    undefined,
  ])
  expect([new EncounterConfig().getConsultationEncounterTypeUuid(), new EncounterConfig().getVisitTypes()]).toEqual([
    undefined,
    [],
  ])
})
