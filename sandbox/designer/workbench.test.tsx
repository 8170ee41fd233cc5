import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it } from 'vitest'
import '../../app/forms/renderWithControls'
import '../../app/forms/formControls'
import type { Draft, FormDefinition } from '../formLibrary'
import { Builder } from './builder'
import { Workbench } from './Workbench'

afterEach(cleanup)

const at = (row: number, column = 0) => ({ location: { row, column } })
const anObs = (id: number, properties: object, more: Partial<Draft> = {}): Draft => ({
  id: String(id),
  type: 'obsControl',
  label: { type: 'label', value: `Field ${id}` },
  concept: { name: `Concept ${id}`, datatype: 'Text' },
  properties,
  ...more,
})
const aBox = (type: string, id: number, properties: object, ...controls: Draft[]): Draft => ({
  id: String(id),
  type,
  label: { type: 'label', value: `Box ${id}` },
  properties,
  controls,
  ...(type === 'obsGroupControl' && { concept: { name: 'Set' } }),
})

function open(...controls: Draft[]) {
  const builder = new Builder({ name: 'Visit', version: '1', controls } as FormDefinition)
  render(<Workbench builder={builder} />)
  const outline = (written: Draft['controls'] = []): unknown[] =>
    written.flatMap(control => {
      const { row, column } = control?.properties?.location ?? {}
      return control
        ? [`${control.id} at ${row},${column}`, ...(control.controls ? [outline(control.controls)] : [])]
        : [null]
    })
  return { builder, written: () => builder.write().controls, places: () => outline(builder.write().controls) }
}

const placed = (caption: string) => screen.getByText(caption, { selector: 'label' }).closest('.placed') as HTMLElement
const rowsOf = (box?: string) => [...((box ? placed(box) : document).querySelector('.grid')?.children ?? [])]
const cell = (row: number, column = 0, box?: string) => rowsOf(box)[row]?.children[column] as HTMLElement
const palette = (name: string) => within(document.querySelector('.palette') as HTMLElement).getByText(name)

function drag(source: HTMLElement, target: HTMLElement | undefined, ...passed: HTMLElement[]) {
  const data = new Map<string, string>()
  const dataTransfer = { dropEffect: 'move', setData: data.set.bind(data), getData: data.get.bind(data) }
  fireEvent.dragStart(source, { dataTransfer })
  for (const element of [...passed, target ?? []].flat()) fireEvent.dragEnter(element, { dataTransfer })
  if (target) fireEvent.drop(target, { dataTransfer })
  fireEvent.dragEnd(source, { dataTransfer })
  expect(document.querySelector('.form-builder-column.active')).toBeNull()
}

async function rename(caption: string, text: string) {
  await userEvent.dblClick(screen.getByText(caption))
  await userEvent.keyboard(`${text}{Enter}`)
}

describe('the canvas', () => {
  it('has an empty row below the last control, and grows by one row at a drop on its last', () => {
    const { places } = open(anObs(1, at(0)), anObs(2, at(5)))
    expect(rowsOf()).toHaveLength(7)
    drag(palette('Label'), cell(2))
    drag(palette('Section'), cell(6))
    expect([rowsOf().length, rowsOf('Section').length]).toEqual([8, 2])
    expect(places()).toEqual(['1 at 0,0', '3 at 2,0', '2 at 5,0', '4 at 6,0', []])
  })

  it('keeps controls beyond its columns and those without a place, and writes a cell by identifier', () => {
    const { places } = open(anObs(12, at(0)), anObs(3, at(0)), anObs(4, {}), anObs(5, at(1, 2)))
    expect(places()).toEqual(['3 at 0,0', '12 at 0,0', '5 at 1,2', '4 at 2,0'])
  })

  it('deletes one control of a cell, also by a double press, and selects neither it nor its section', () => {
    const { builder, places } = open(aBox('section', 1, at(0), anObs(2, at(0)), anObs(3, at(0))))
    const first = () => cell(0, 0, 'Box 1').querySelector('.remove-control-button') as HTMLElement
    for (const detail of [1, 2]) fireEvent.click(first(), { detail, clientX: 200 })
    expect([places(), builder.selected]).toEqual([['1 at 0,0', ['3 at 0,0']], undefined])
  })

  it.each([undefined, '', 'Some words', '[]', '7', 'null'])('places nothing for the payload %j', payload => {
    const { places } = open()
    fireEvent.drop(cell(3), { dataTransfer: { getData: () => payload } })
    expect([places(), rowsOf().length]).toEqual([[], 4])
  })
})

describe('a move', () => {
  const form = [
    anObs(1, { ...at(0), addMore: true }),
    aBox('section', 2, at(1), aBox('section', 3, at(1))),
    aBox('table', 4, at(2), anObs(5, at(0))),
    aBox('obsGroupControl', 6, at(3), anObs(7, at(0))),
  ]

  it.each([
    ['onto its own cell', 'Field 1', () => cell(0)],
    ['out of every cell', 'Field 1', () => undefined],
    ['into a group', 'Field 1', () => cell(1, 0, 'Box 6')],
    ['onto a taken cell of a table', 'Field 1', () => cell(0, 0, 'Box 4')],
    ['of a section into a table', 'Box 2', () => cell(0, 1, 'Box 4')],
    ['of a section into itself', 'Box 2', () => cell(0, 0, 'Box 2')],
    ['of a section into a section that it holds', 'Box 2', () => cell(0, 0, 'Box 3')],
  ])('%s changes nothing', (_, caption, target) => {
    const { written } = open(...form)
    const before = written()
    drag(placed(caption), target(), cell(1))
    expect(written()).toEqual(before)
  })

  it('reaches the same row and column of another grid, and a table takes away the repeating', () => {
    const { places, written } = open(...form)
    drag(placed('Field 1'), cell(0, 0, 'Box 2'), cell(1))
    expect(places().slice(0, 2)).toEqual(['2 at 1,0', ['1 at 0,0', '3 at 1,0', []]])
    drag(placed('Field 1'), cell(0, 1, 'Box 4'))
    expect(written()[1]?.controls?.[1]).toMatchObject({
      id: '1',
      unsupportedProperties: ['addMore'],
      properties: { addMore: false },
    })
    fireEvent.click(screen.getByText('Field 1'))
    expect([screen.queryByLabelText('Add more'), screen.queryByLabelText('Notes')]).toEqual([null, expect.anything()])
  })

  it('takes along captions, properties and members, also those without a concept', async () => {
    const { builder, written } = open(aBox('section', 1, at(0), anObs(2, at(0))))
    drag(palette('Obs'), cell(1, 0, 'Box 1'))
    await rename('Box 1', 'History')
    await userEvent.click(screen.getByLabelText('Add more'))
    await rename('Field 2', 'Complaint')
    await userEvent.click(screen.getByLabelText('Mandatory'))
    drag(placed('History'), cell(2))
    expect(written()).toMatchObject([
      {
        label: { value: 'History', translationKey: 'BOX_1_1' },
        properties: { ...at(2), addMore: true },
        controls: [{ label: { value: 'Complaint' }, properties: { mandatory: true } }, undefined],
      },
    ])
    expect(() => builder.writeWhole()).toThrow('no concept yet')
    act(() => builder.selected?.setProperty('notes', true))
    expect(written()[0]?.controls?.[0]?.properties?.notes).toBe(true)
  })
})

describe('what is written', () => {
  it('keeps a caption’s first key through renaming, a blank text and hiding', async () => {
    const concept = { name: 'Weight', datatype: 'Numeric', description: { value: 'Without shoes' } }
    const { written } = open(anObs(5, at(0), { concept, units: 'kg', label: { type: 'label', value: 'Weight' } }))
    await rename('Weight (kg)', '  Body weight ')
    await rename('Body weight (kg)', '   ')
    await userEvent.click(screen.getByLabelText('Hide label'))
    expect(screen.queryByText('Body weight (kg)')).toBeNull()
    expect(written()[0]).toMatchObject({
      label: { type: 'label', id: '5', value: 'Body weight', units: '(kg)', translationKey: 'WEIGHT_5' },
      concept: { description: { translationKey: 'WEIGHT_5_DESC' } },
    })
  })

  it('gives answers their keys and a yes-or-no its options, and leaves what was given as it is', () => {
    const answers = [
      { name: { display: 'Left Eye' } },
      { name: 'Right Eye', translationKey: 'RIGHT_2' },
      { name: 'Both' },
    ]
    const given = [
      anObs(7, at(0), { concept: { datatype: 'Coded', answers } }),
      anObs(8, at(1), { concept: { datatype: 'Boolean' } }),
      anObs(9, at(2), { concept: { datatype: 'N/A' } }),
    ]
    const before = structuredClone(given)
    const [coded, boolean, ...rest] = open(...given).written()
    expect(coded?.concept?.answers?.map(({ translationKey }) => translationKey)).toEqual([
      'LEFT_EYE_7',
      'RIGHT_2',
      'BOTH_7',
    ])
    expect(boolean?.options).toEqual([
      { name: 'Yes', translationKey: 'BOOLEAN_YES', value: true },
      { name: 'No', translationKey: 'BOOLEAN_NO', value: false },
    ])
    expect([rest, given]).toEqual([[undefined], before])
  })

  it('gives each column header its stored key, or one of its own', async () => {
    const label = { type: 'label', value: 'Eyes', translationKey: 'EYES_4' }
    const { written } = open({
      ...aBox('table', 4, at(0)),
      label,
      columnHeaders: [{ value: 'Left', translationKey: 'OS' }],
    })
    await rename('Column2', 'Right')
    expect(written()[0]?.columnHeaders).toEqual([
      { type: 'label', id: '4', value: 'Left', translationKey: 'OS' },
      { type: 'label', id: '4', value: 'Right', translationKey: 'COLUMN2_4' },
    ])
  })
})
