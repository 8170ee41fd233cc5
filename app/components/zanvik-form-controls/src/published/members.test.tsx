import { readFileSync } from 'node:fs'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentType, createElement, createRef } from 'react'
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { Scripts } from '../../../../common/page/scripts/scripts'
import { texts } from '../components/texts'
import { build } from '../helpers/ControlRecordTreeBuilder'
import { aForm, aGroup, aHost, anAnswer, anObs, aPicture, aSection, aTable } from '../testForms'
import type { FormControls } from './formControls'
import { publishFormControls } from './formControls'
import { publishPageFunctions } from './pageFunctions'

const scripts = new Scripts()
let members: FormControls
beforeAll(async () => {
  await scripts.ready()
  const results = [{ id: 7, name: 'Ward 7', code: 'W7' }]
  const http = { get: vi.fn().mockResolvedValue({ data: { results } }), post: vi.fn() }
  publishPageFunctions({ ...aHost(scripts), http })
  publishFormControls()
  members = Reflect.get(globalThis, 'FormControls')
})
afterEach(cleanup)

/** Draws a member by its name with these properties alone. */
function draw(name: string, props: object) {
  const ref = createRef<{ getJsonDefinition?(): object }>()
  const Member = Reflect.get(members, name) as ComponentType<object>
  return { ref, ...render(createElement(Member, { ...props, ref } as object)) }
}

it('the documentation lists all words that a page can translate', () => {
  const [, json = ''] = /```json\n([\s\S]*?)```/.exec(readFileSync('docs/form-library.md', 'utf8')) ?? []
  const words = Object.values(texts).map(({ translationKey, value }) => [translationKey, value])
  expect(JSON.parse(json)).toEqual({ labels: Object.fromEntries(words) })
})

const press = (name: string) => () => userEvent.click(screen.getByRole('button', { name }))
const fill = (value: string) => () =>
  fireEvent.change(document.querySelector('input, textarea') as Element, { target: { value } })
const pick = (name: string) => () => userEvent.selectOptions(screen.getByRole('combobox'), name)
const search = (text: string) => async () => {
  await userEvent.type(screen.getByRole('combobox'), text)
  await userEvent.keyboard('{Enter}')
}

const [malaria, measles] = ['Malaria', 'Measles'].map(anAnswer)
const options = [malaria, measles]
const yesOrNo = [
  { name: 'Yes', translationKey: 'BOOLEAN_YES', value: true },
  { name: 'No', translationKey: 'BOOLEAN_NO', value: false },
]
const error = (message: string) => ({ type: 'error', message })
const value = { validations: ['mandatory'], validate: true, validateForm: false, formFieldPath: 'Vitals.1/5-0' }

describe('a control outside of any form', () => {
  it.each([
    ['TextBox', {}, fill('Feels well'), 'Feels well', []],
    ['TextBox', { value: 'old' }, fill(''), '', [error('mandatory')]],
    ['NumericBox', { lowNormal: 60, hiNormal: 100 }, fill('112'), '112', [{ type: 'warning', message: 'allowRange' }]],
    [
      'NumericBox',
      { hiAbsolute: 250, validations: ['allowDecimal'] },
      fill('300.5'),
      '300.5',
      [error('minMaxRange'), error('allowDecimal')],
    ],
    ['Date', { validations: ['allowFutureDates'] }, fill('2999-01-01'), '2999-01-01', [error('allowFutureDates')]],
    ['DateTime', {}, fill('2026-12-01'), '2026-12-01 ', [error('Incorrect Date Time')]],
    ['CodedControl', { options, properties: {} }, press('Measles'), measles, []],
    [
      'CodedControl',
      { options, properties: { multiSelect: true }, value: [malaria] },
      press('Measles'),
      [malaria, measles],
      [],
    ],
    ['CodedControl', { options, properties: { dropDown: true } }, pick('Measles'), measles, []],
    ['CodedControl', { options, properties: { autoComplete: true } }, search('meas'), measles, []],
    ['BooleanControl', { options: yesOrNo }, press('No'), false, []],
    ['BooleanControl', { options: yesOrNo, value: false }, press('No'), undefined, [error('mandatory')]],
    ['Location', { properties: {} }, pick('Ward 7'), 7, []],
    ['Provider', { properties: { style: 'dropdown' } }, pick('Ward 7'), 7, []],
    ['ComplexControl', { conceptHandler: 'locationobshandler', properties: {} }, pick('Ward 7'), 7, []],
    ['Location', { properties: {}, labelKey: 'code', valueKey: 'code' }, pick('W7'), 7, []],
    ['Provider', { properties: { style: 'autocomplete' }, labelKey: 'code' }, search('W7'), 7, []],
    ['Image', { value: '100/arm.png' }, press('Delete'), '100/arm.pngvoided', [error('mandatory')]],
    ['Video', { value: '100/gait.mp4voided' }, press('Restore'), '100/gait.mp4', []],
  ])('%s with %j reports what is entered, and what is found in it', async (name, given, enter, entered, errors) => {
    const onChange = vi.fn()
    draw(name, { ...value, onChange, showNotification: vi.fn(), onControlAdd: vi.fn(), ...given })
    await act(async () => {})
    await enter()
    expect(onChange).toHaveBeenLastCalledWith(entered, errors)
  })

  it.each([
    ['Button', { options: yesOrNo }, press('No'), yesOrNo[1]],
    [
      'Button',
      { options, nameKey: 'displayString', valueKey: 'uuid', multiSelect: true, value: [malaria] },
      press('Measles'),
      [malaria, measles],
    ],
    ['RadioButton', { options: yesOrNo }, () => userEvent.click(screen.getByLabelText('No')), false],
    ['DropDown', { options, labelKey: 'displayString' }, pick('Measles'), measles],
    ['AutoComplete', { options, labelKey: 'displayString', asynchronous: false }, search('meas'), measles],
  ])('%s reports the choice among %j', async (name, given, choose, chosen) => {
    const onValueChange = vi.fn()
    draw(name, { validations: ['mandatory'], onValueChange, ...given })
    await choose()
    expect(onValueChange).toHaveBeenLastCalledWith(chosen, [])
  })

  it.each([
    ['Location', { properties: {} }],
    ['Provider', { properties: { style: 'autocomplete' } }],
    ['DropDown', { options }],
  ])('%s takes the focus where the page says so', async (name, given) => {
    draw(name, { ...value, onChange: vi.fn(), ...given })
    expect(document.activeElement).toBe(document.body)
    cleanup()
    draw(name, { ...value, onChange: vi.fn(), ...given, autofocus: true })
    expect(document.activeElement).toBe(screen.getByRole('combobox'))
    await act(async () => {})
  })

  it('FreeTextAutoComplete reports a text of one’s own, with what it was given to pass back', async () => {
    const onChange = vi.fn()
    draw('FreeTextAutoComplete', { options: [], onChange, type: 'label', translationKey: 'KEY', locale: 'fr' })
    await search('Back')()
    expect(onChange).toHaveBeenLastCalledWith({ value: 'Back', label: 'Back' }, 'label', 'KEY', 'fr')
  })

  it.each([
    ['TextBox', { value: 'old' }, [['old', []]]],
    ['NumericBox', { value: 7 }, [[7, [], true]]],
    ['TextBox', {}, []],
    ['TextBox', { validateForm: true }, [[undefined, [error('mandatory')]]]],
    ['TextBox', { formFieldPath: 'Vitals.1/5-1' }, [[undefined, [error('mandatory')]]]],
    ['Image', { value: '100/arm.png' }, []],
  ])('%s with %j tells %j as it comes into view, and nothing more when it is drawn again', (name, given, told) => {
    const onChange = vi.fn()
    const props = { ...value, onChange, ...given }
    const { rerender } = draw(name, props)
    rerender(createElement(Reflect.get(members, name) as ComponentType<object>, { ...props }))
    expect(onChange.mock.calls).toEqual(told)
  })

  it.each([
    ['TextBox', 'onChange'],
    ['DropDown', 'onValueChange'],
    ['Button', 'onValueChange'],
  ])('%s tells what is missing whenever the page begins to check its form', (name, listener) => {
    const told = vi.fn()
    const props = { ...value, validate: false, options, [listener]: told }
    const { rerender } = draw(name, props)
    for (const validateForm of [true, false, true]) {
      told.mockClear()
      rerender(createElement(Reflect.get(members, name) as ComponentType<object>, { ...props, validateForm } as object))
    }
    expect(told.mock.calls).toEqual([[undefined, [error('mandatory')]]])
  })

  it('a picture asks once for room for the next, silently when it was stored before', () => {
    const onControlAdd = vi.fn()
    const props = { ...value, value: '100/arm.png', addMore: true, onControlAdd }
    const { rerender } = draw('Image', props)
    rerender(createElement(members.Image, { ...props }))
    expect(onControlAdd.mock.calls).toEqual([['Vitals.1/5-0', false]])
  })
})

describe('a control of a form that a host lays out itself', () => {
  const pulse = anObs(5, 'Numeric', { flags: { notes: true, mandatory: true }, hiNormal: 100 })
  const given = { formFieldPath: 'Vitals.1/5-0', value: { comment: 'after a walk' }, validate: true }

  it('ObsControl tells its whole value, and has its script run; a note alone runs none', async () => {
    const [onValueChanged, onEventTrigger] = [vi.fn(), vi.fn()]
    draw('ObsControl', { ...given, metadata: pulse, onValueChanged, onEventTrigger })
    fill('112')()
    const [path, told, errors, onActionDone] = onValueChanged.mock.lastCall ?? []
    expect([path, told, errors]).toEqual([
      'Vitals.1/5-0',
      { value: '112', comment: 'after a walk', interpretation: null },
      [{ type: 'warning', message: 'allowRange' }],
    ])
    onActionDone()
    expect(onEventTrigger.mock.calls).toEqual([['Vitals.1/5-0', 'onValueChange']])
    await press('Notes')()
    fireEvent.change(screen.getByPlaceholderText('Notes'), { target: { value: 'at rest' } })
    expect(onValueChanged).toHaveBeenLastCalledWith('Vitals.1/5-0', { comment: 'at rest' })
  })

  it.each([
    ['Section', aSection(2, [anObs(3)])],
    ['ObsGroupControl', aGroup(2, [anObs(3)])],
    ['Table', aTable(2, [anObs(3)])],
  ])('%s hands on what its members tell, and shows none without instances', (name, metadata) => {
    const onValueChanged = vi.fn()
    draw(name, { metadata, formFieldPath: 'Vitals.1/2-0' })
    expect(screen.getByText('Control 2')).toBeTruthy()
    expect(document.querySelector('textarea')).toBeNull()
    cleanup()
    const children = build(aForm([metadata]), []).children?.[0]?.children
    draw(name, { metadata, formFieldPath: 'Vitals.1/2-0', children, onValueChanged })
    fill('x')()
    expect(onValueChanged.mock.lastCall?.slice(0, 3)).toEqual([
      'Visit (Adult) 1.5+.2/3-0',
      { value: 'x', interpretation: null },
      [],
    ])
  })

  it('the buttons of an instance ask for another one, or for its removal', async () => {
    const [onControlAdd, onControlRemove] = [vi.fn(), vi.fn()]
    const shown = { showAddMore: true, showRemove: true, onControlAdd, onControlRemove }
    draw('ObsControl', { ...given, ...shown, metadata: anObs(5, 'Text', { flags: { addMore: true } }) })
    for (const name of ['Add', 'Remove']) fireEvent.click(screen.getByRole('button', { name }))
    expect([onControlAdd.mock.calls[0]?.[0], onControlRemove.mock.calls]).toEqual(['Vitals.1/5-0', [['Vitals.1/5-0']]])
  })

  it('Label shows its text and units, and Container a whole form that answers by its reference', () => {
    draw('Label', { metadata: { type: 'label', value: 'Weight', units: '(kg)' } })
    expect(screen.getByText('Weight (kg)')).toBeTruthy()
    cleanup()
    const { ref } = draw('Container', { metadata: aForm([anObs(1)]), observations: [] })
    fill('typed')()
    expect((ref.current as unknown as { getValue(): object }).getValue()).toMatchObject({
      observations: [{ value: 'typed' }],
    })
  })
})

it('the value mappers need no more of a control than its choices', () => {
  const [yesNo, coded] = [new members.BooleanValueMapper(), new members.CodedValueMapper()]
  const [withOptions, withAnswers] = [
    { options: yesOrNo },
    { concept: { answers: ['Malaria', 'Measles'].map(anAnswer) } },
  ]
  expect([yesNo.getValue(withOptions, true), yesNo.setValue(withOptions, 'No')]).toEqual(['Yes', false])
  expect([coded.getValue(withAnswers, malaria), coded.setValue(withAnswers, 'Measles')]).toEqual(['Malaria', measles])
})

const Wrapper = () => null

describe('a designer view', () => {
  const canvas = () => ({ wrapper: Wrapper, idGenerator: new members.IDGenerator() })
  const builder = () => ({ ...canvas(), onSelect: vi.fn(), deleteControl: vi.fn(), clearSelectedControl: vi.fn() })
  const unchanged = (metadata: object) => [{ metadata }, metadata] as const
  const coded = anObs(7, 'Coded', { concept: { answers: [{ uuid: 'l', name: { display: 'Left Eye' } }] } })

  it.each([
    ['TextBoxDesigner', ...unchanged(anObs(7))],
    ['NumericBoxDesigner', ...unchanged(anObs(7, 'Numeric'))],
    ['DateDesigner', ...unchanged(anObs(7, 'Date'))],
    ['DateTimeDesigner', ...unchanged(anObs(7, 'Datetime'))],
    ['ComplexControlDesigner', ...unchanged(aPicture(7))],
    ['RadioButtonDesigner', ...unchanged({ ...anObs(7, 'Boolean'), options: yesOrNo })],
    ['BooleanControlDesigner', { metadata: anObs(7, 'Boolean') }, { options: yesOrNo }],
    ['CodedControlDesigner', { metadata: coded }, { concept: { answers: [{ translationKey: 'LEFT_EYE_7' }] } }],
    ['ButtonDesigner', { options: yesOrNo }, yesOrNo],
    [
      'LabelDesigner',
      { metadata: { type: 'label', value: 'Ask first', id: '3' }, showDeleteButton: true },
      { translationKey: 'ASK_FIRST_3' },
    ],
    ['ObsControlDesigner', { metadata: anObs(7) }, { label: { value: 'Control 7', translationKey: 'CONTROL_7_7' } }],
    ['ObsGroupControlDesigner', { metadata: aGroup(2, []) }, { controls: [] }],
    ['SectionDesigner', { metadata: aSection(2, []) }, { controls: [] }],
    [
      'TableDesigner',
      { metadata: { ...aTable(2, []), columnHeaders: undefined } },
      { columnHeaders: [{ value: 'Column1' }, { value: 'Column2' }] },
    ],
  ])('%s with %j writes its definition', (name, given, written) => {
    const { ref } = draw(name, { ...builder(), ...given })
    expect(ref.current?.getJsonDefinition?.()).toMatchObject(written)
  })

  it.each([
    ['ImageDesigner', { metadata: aPicture(7) }, 'input:disabled'],
    ['VideoDesigner', { metadata: aPicture(7) }, 'input:disabled'],
    ['LocationDesigner', { metadata: anObs(7) }, 'select'],
    ['ProviderDesigner', { metadata: anObs(7) }, 'select'],
    ['GridDesigner', { controls: [] }, '.grid > .row3'],
    ['RowDesigner', { rowData: [], rowPosition: 2, onChange: vi.fn() }, '.row2 > .form-builder-column'],
    ['CellDesigner', { cellData: [], location: { row: 0, column: 0 }, onChange: vi.fn() }, '.cell'],
  ])('%s with %j is drawn', async (name, given, shown) => {
    draw(name, { ...canvas(), ...given })
    await act(async () => {})
    expect(document.querySelector(shown)).not.toBeNull()
  })
})
