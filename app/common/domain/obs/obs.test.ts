import { describe, expect, it, onTestFinished } from 'vitest'
import type { ObservationRecord } from '../../records/encounter'
import { DiseaseTemplateMapper } from '../diseaseTemplates/diseaseTemplateMapper'
import { ObservationValueMapper } from '../observationValueMapper'
import { Observation } from './observation'
import { ObservationMapper } from './observationMapper'
import { ObservationUtil } from './observationUtil'

const obs = (name: string, value?: unknown, changes: Partial<ObservationRecord> = {}): ObservationRecord => ({
  uuid: `${name}-${value}`,
  conceptUuid: name,
  concept: { uuid: name, name },
  value,
  ...changes,
})

it.each([
  [{ type: 'Boolean', value: 'true' }, 'OBS_BOOLEAN_NO_KEY'],
  [{ concept: { uuid: 'c', dataType: 'Boolean' }, value: true }, 'OBS_BOOLEAN_YES_KEY'],
  [{ type: 'Datetime', value: '2017-03-05T15:07', month: true }, '05 Mar 17 3:07 pm'],
  [{ type: 'Date', value: '2017-03-05', month: true }, 'Mar 17'],
  [{ type: 'Date', value: '2017-03-05' }, '05 Mar 17'],
  [{ type: 'Date', value: undefined }, ''],
  [{ value: { name: { name: 'Fever' } } }, 'Fever'],
  [{ value: { name: 'Fever', shortName: 'F' }, duration: 2 * 7 * 24 * 60 }, 'F since 2 Weeks'],
  [{ value: 0, duration: 0 }, 0],
  [{ value: undefined }, undefined],
  [{ type: 'Numeric', value: null, unknown: true }, 'OBS_UNKNOWN_TRANSLATE_KEY'],
])('shows %j as %j', ({ month, ...record }: Record<string, unknown>, text) => {
  expect(new Observation({ ...obs('Any'), ...record }, { displayMonthAndYear: Boolean(month) }).getDisplayValue()).toBe(
    text,
  )
})

const concept = (dataType: string) => ({ uuid: 'c', name: 'C', dataType })

it.each([
  [{ value: 1.015 }, '1,015'],
  [{ value: '1.50', concept: concept('Numeric') }, '1,50'],
  [{ value: '1.015', concept: { uuid: 'c', name: 'C', lowNormal: 1.005 } }, '1,015'],
  [{ value: '1.50', concept: concept('Text') }, '1.50'],
  [{ value: '2 x 1.5 mg', concept: concept('Numeric') }, '2 x 1.5 mg'],
  [{ value: '2017-03-05', concept: concept('Date') }, '05 mars 17'],
  [{ value: '1488672000000', concept: concept('Date') }, '05 mars 17'],
])('writes %j for readers of French as %j, alone, on one line with others, and in a summary', (answer, text) => {
  document.documentElement.lang = 'fr'
  onTestFinished(() => {
    document.documentElement.lang = 'en'
  })
  const record = { ...obs('C'), ...answer }
  const [grid] = new ObservationMapper().map([obs('Grid', null, { groupMembers: [record, record] })], {
    Grid: { grid: true },
  })
  expect([
    new Observation(record).getDisplayValue(),
    grid?.getDisplayValue(),
    ObservationValueMapper.map(record),
  ]).toEqual([text, `${text}, ${text}`, text])
})

describe('a list of observations', () => {
  const map = (list: ObservationRecord[], config = {}) => new ObservationMapper().map(list, config)

  it('shows all of one concept together, and leaves the records alone', () => {
    const records = [obs('A', 1), obs('B', 1), obs('A', 2, { groupMembers: [obs('C', 1)] })]
    const before = structuredClone(records)
    const shown = map(records)
    expect(shown.map(({ uuid }) => uuid)).toEqual(['A-1', 'A-2', 'B-1'])
    expect(shown.map(entry => entry.isFormElement())).toEqual([true, false, true])
    expect(records).toEqual(before)
    expect(map([])).toEqual([])
  })

  it('shows several answers as one, with the time of the latest', () => {
    const answers = ['Fever', 'Cough'].map((name, at) =>
      obs('Complaints', { name }, { observationDateTime: `2026-12-2${5 - at}`, encounterDateTime: at }),
    )
    const [entry, ...others] = map([...answers], { Complaints: { multiSelect: true } })
    expect([entry?.getDisplayValue(), others]).toEqual(['Cough, Fever', []])
    expect(entry).toMatchObject({ observationDateTime: '2026-12-25', encounterDateTime: 1, type: 'multiSelect' })
  })

  it('shows each group on a line of its own where that is configured', () => {
    const groupMembers = [
      obs('Ok', true, { type: 'Boolean' }),
      // As a device has it until the server has answered.
      obs('Unsent', false, { concept: { uuid: 'u', name: 'Unsent', dataType: 'Boolean' } }),
      obs('Count', 0),
      obs('Answer', { uuid: 'u', name: { name: 'Fever' } }),
    ]
    const shown = map([obs('Grid', 'own', { groupMembers }), obs('Grid', 'second')], { Grid: { grid: true } })
    expect(shown.map(entry => entry.getDisplayValue())).toEqual([
      'OBS_BOOLEAN_YES_KEY, OBS_BOOLEAN_NO_KEY, 0, Fever',
      'second',
    ])
  })

  it('can be flattened, level by level below each', () => {
    const tree = [obs('A', 1, { groupMembers: [obs('B', 1, { groupMembers: [obs('C', 1)] })] }), obs('D', 1)]
    expect(ObservationUtil.flattenObsToArray(tree).map(({ concept }) => concept.name)).toEqual(['A', 'D', 'B', 'C'])
  })
})

it('gathers the forms of a disease by encounter, the newest first', () => {
  const observations = [1000, 3000, 2000, 3000].map((encounterDateTime, at) =>
    obs(at < 3 ? 'Signs' : 'Weight', at, { encounterDateTime }),
  )
  const members = [obs('Ok', true, { type: 'Boolean' }), obs('Answer', { shortName: 'F', name: 'Fever' }), obs('Empty')]
  const grid = [obs('Summary', null, { groupMembers: members })]
  const template = new DiseaseTemplateMapper({ Summary: { grid: true }, Signs: { multiSelect: true } }).map({
    concept: { name: 'Diabetes' },
    observationTemplates: [
      { concept: { name: 'Progress', shortName: 'P' }, zanvikObservations: observations },
      { concept: { name: 'Summary' }, zanvikObservations: grid },
    ],
  })
  expect([template.label, template.notEmpty()]).toEqual(['Diabetes', true])
  const [progress, summary] = template.obsTemplates
  expect(
    progress?.encounters.map(({ encounterDateTime, observations: list }) => [encounterDateTime, list.length]),
  ).toEqual([
    ['3000', 2],
    ['2000', 1],
    ['1000', 1],
  ])
  expect(summary).toMatchObject({ value: 'Yes, F', encounters: [] })
})
