import { describe, expect, it } from 'vitest'
import { componentStore } from '../../registry'
import { designer, registerDescriptors } from '..'
import type { Draft } from '../contracts'
import { Concept, type ServerConcept } from './Concept'
import { defaultsOf } from './Metadata'
import { descriptorOf } from './registered'

const { IDGenerator, ObsControlDesigner, ObsGroupControlDesigner, TranslationKeyGenerator } = designer
registerDescriptors()

const aConcept = (name: string, datatype = 'Text', more: Partial<ServerConcept> = {}): ServerConcept => ({
  uuid: `concept-${name}`,
  name: { name },
  datatype: { name: datatype },
  conceptClass: { name: 'Misc' },
  ...more,
})
const aSet = (name: string, ...setMembers: ServerConcept[]) =>
  aConcept(name, 'N/A', { set: true, setMembers, units: 'x' })
const weight = aConcept('Weight', 'Numeric', {
  units: 'kg',
  lowNormal: 0,
  allowDecimal: true,
  descriptions: [{ display: 'Without shoes' }, { display: 'Sans chaussures' }],
})

describe('descriptors', () => {
  it('are found in any case, and five are offered to be placed', () => {
    const keys = Object.keys(componentStore.getAllDesignerComponents())
    expect([keys.length, descriptorOf('Datetime'), descriptorOf('N/A')]).toEqual([
      23,
      descriptorOf('dateTime'),
      undefined,
    ])
    expect(keys.flatMap(key => descriptorOf(key)?.designProperties.displayName ?? [])).toEqual([
      'Obs',
      'ObsGroup',
      'Section',
      'Table',
      'Label',
    ])
  })

  it.each([
    ['section', { type: 'section', label: { type: 'label', value: 'Section' }, properties: { addMore: false } }],
    ['label', { type: 'label', value: 'Label', properties: {} }],
    ['row', { columns: '1', rowPosition: null }],
    ['cell', { location: { column: null, row: null } }],
    ['radio', {}],
  ])('give a new %s its defaults', (key, definition) => {
    expect(defaultsOf(key)).toStrictEqual(definition)
  })
})

it.each([
  ['Blood Pressure', '12', 'BLOOD_PRESSURE_12'],
  ['Label', undefined, 'LABEL_0'],
  ['Pain  score.', 3, 'PAIN__SCORE._3'],
  ['Pression artérielle', 2, 'PRESSION_ARTÉRIELLE_2'],
])('%s of control %s is translated under %s', (text, id, key) => {
  expect(new TranslationKeyGenerator(text, id).build()).toBe(key)
})

it.each([
  [[], 1],
  [[{ id: '0' }], 1],
  [[{ id: '2' }, { id: '5', controls: [{ id: '3' }, undefined, { id: '9' }] }], 10],
  [[{ id: '7' }, { id: 'intro' }, {}], 8],
])('identifiers after %j go on with %i', (controls, next) => {
  const generator = new IDGenerator(controls)
  expect([generator.getId(), generator.getId()]).toEqual([next, next + 1])
})

describe('a concept set', () => {
  it('carries its members only, and these their first description, units and ranges', () => {
    const identity = (name: string, datatype: string) => ({
      name,
      uuid: `concept-${name}`,
      datatype,
      conceptClass: 'Misc',
    })
    expect(new Concept(aSet('Nutrition', weight)).getConcept()).toStrictEqual({
      ...identity('Nutrition', 'N/A'),
      set: true,
      setMembers: [
        {
          ...identity('Weight', 'Numeric'),
          description: { value: 'Without shoes' },
          units: 'kg',
          lowNormal: 0,
          properties: { allowDecimal: true },
        },
      ],
    })
  })

  it('becomes a group in the old one’s place, whose members are numbered before their sets and stand in column 0', () => {
    const location = { row: 2, column: 1 }
    const old = { id: '7', type: 'obsGroupControl', properties: { location, addMore: true } }
    const set = aSet('All', weight, aSet('B', aConcept('C'), aConcept('D', 'Date')), aSet('E'))
    const group = ObsGroupControlDesigner.injectConceptToMetadata(old, set, new IDGenerator([old]))
    const outline = (control: Draft | undefined): unknown[] => [
      control?.label?.value,
      control?.id,
      control?.properties?.location,
      control?.units,
      ...(control?.controls ? [control.controls.map(outline)] : []),
    ]
    const at = (row: number) => ({ row, column: 0 })
    expect(outline(group)).toEqual([
      'All',
      '7',
      location,
      undefined,
      [
        ['Weight', '8', at(0), 'kg'],
        [
          'B',
          '11',
          at(1),
          undefined,
          [
            ['C', '9', at(0), undefined],
            ['D', '10', at(1), undefined],
          ],
        ],
        ['E', '12', at(2), undefined, []],
      ],
    ])
    expect(group.properties?.addMore).toBe(false)
    expect(group.controls?.[1]?.controls?.[1]?.properties).not.toHaveProperty('allowFutureDates')
  })
})

describe('binding another concept', () => {
  const bind = ObsControlDesigner.injectConceptToMetadata
  const fresh = { id: '4', type: 'obsControl', events: { onValueChange: 'form => {}' } }

  it('replaces caption, units and ranges, and keeps the rest', () => {
    const named = {
      ...bind(fresh, weight),
      label: { value: 'Mass', translationKey: 'MASS_4' },
      properties: { abnormal: true },
    }
    expect(bind(named, aConcept('Pulse', 'Numeric', { hiNormal: 100 }))).toStrictEqual({
      ...fresh,
      concept: { name: 'Pulse', uuid: 'concept-Pulse', datatype: 'Numeric', conceptClass: 'Misc', properties: {} },
      label: { type: 'label', value: 'Pulse' },
      properties: { abnormal: true },
      hiNormal: 100,
    })
  })

  const complex = (handler: string) => aConcept(handler, 'Complex', { handler })
  it.each([
    [aConcept('Symptom', 'Coded'), { multiSelect: true, dropDown: true }, weight],
    [aConcept('Smokes', 'Boolean'), {}, aConcept('Symptom', 'Coded')],
    [complex('LocationObsHandler'), { URL: '/wards', style: 'autocomplete' }, complex('ProviderObsHandler')],
  ])('drops the settings of the old datatype or handler (case %#)', (old, own, next) => {
    const kept = { mandatory: true, notes: true }
    const before = { ...bind(fresh, old), options: [{ name: 'Yes', value: true }], properties: { ...kept, ...own } }
    const { options, properties } = bind(before, next)
    expect([options, properties]).toEqual([undefined, kept])
  })
})
