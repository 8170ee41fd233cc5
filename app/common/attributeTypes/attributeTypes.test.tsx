import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { observable } from 'mobx'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { AttributeFormatter, attributeFormats as formats } from '../domain/registration/attributeFormatter'
import { AttributeTypeMapper, type ServerAttributeType } from '../domain/registration/attributeTypeMapper'
import '../page/model'
import { ServicesContext } from '../page/screen'
import { AttributeTypes, type AttributeTypesProps } from './AttributeTypes'

afterEach(cleanup)

const answers = [
  { uuid: 'a1', display: 'Farmer' },
  { uuid: 'a2', display: 'Weaver' },
]
const mapped = (types: readonly ServerAttributeType[], mandatory?: string[]) =>
  new AttributeTypeMapper().mapFromOpenmrsAttributeTypes(types, mandatory).attributeTypes

function aField(format: string, value?: unknown, props: Partial<AttributeTypesProps> = {}) {
  const types = mapped([
    { uuid: 't', name: 'work', datatypeClassname: format, datatypeConfig: 'P\\d+', concept: { answers } },
  ])
  const targetModel = observable<Record<string, unknown>>({ other: 1, work: value }, undefined, { deep: false })
  const fields = types.map(type => <AttributeTypes key="t" targetModel={targetModel} attribute={type} {...props} />)
  render(<ServicesContext value={{ $zanvikTranslate: { translate: String } }}>{fields}</ServicesContext>)
  const written = () => {
    const [{ attributeType: _, ...rest } = { attributeType: null }] = new AttributeFormatter().getMrsAttributes(
      targetModel,
      types,
    )
    return rest
  }
  return {
    input: screen.queryByLabelText('work', { selector: 'input, select' }) as HTMLInputElement,
    written,
    targetModel,
  }
}

/** By the space bar, of which every press counts. */
async function tickAndUntick(box: HTMLInputElement) {
  box.focus()
  await userEvent.keyboard('  ')
}

describe("the server's attribute types", () => {
  it('are named, marked and given their pattern', () => {
    const types = [
      { uuid: '1', name: 'caste', description: 'Caste', format: formats.text, datatypeConfig: 'x' },
      { uuid: '2', name: 'card', datatypeClassname: formats.patternedText, datatypeConfig: 'P\\d+' },
    ]
    const [caste, card] = mapped(types, ['card', 'nothing'])
    expect(caste).toMatchObject({ description: 'Caste', required: false, answers: [] })
    expect(caste).not.toHaveProperty('pattern')
    expect(card).toMatchObject({ description: 'card', required: true, format: formats.patternedText, pattern: 'P\\d+' })
  })

  it.each([
    ['FULLY_SPECIFIED', ['Tuberculosis', 'TB'], 'TB'],
    ['FULLY_SPECIFIED', ['TB', 'Tuberculosis'], 'TB'],
    ['FULLY_SPECIFIED', ['Tuberculosis'], 'Tuberculosis'],
    ['SHORT', ['Tuberculosis', 'TB'], 'Tuberculosis'],
  ])('show an answer with a %s name among %j as %s', (conceptNameType, names, description) => {
    const answer = {
      uuid: 'a',
      display: 'Tuberculosis',
      name: { conceptNameType },
      names: names.map(display => ({ display })),
    }
    expect(mapped([{ uuid: '1', concept: { answers: [answer] } }])[0]?.answers).toEqual([
      { conceptId: 'a', description, fullySpecifiedName: 'Tuberculosis' },
    ])
  })
})

it('an update names the live attribute that it changes or clears, and leaves out what was never filled', () => {
  const types = ['changed', 'cleared', 'empty', 'anew'].map(name => ({ uuid: name, name }))
  const saved = [
    { uuid: 'old', attributeType: { uuid: 'changed' }, voided: true },
    { uuid: 'live', attributeType: { uuid: 'changed' } },
    { uuid: 'gone', attributeType: { uuid: 'cleared' } },
    { uuid: 'voided', attributeType: { uuid: 'anew' }, voided: true },
  ]
  expect(
    new AttributeFormatter().getMrsAttributesForUpdate({ changed: 0, cleared: '', anew: 'x' }, types, saved),
  ).toEqual([
    { attributeType: { uuid: 'changed' }, uuid: 'live', value: '0' },
    { attributeType: { uuid: 'cleared' }, uuid: 'gone', voided: true },
    { attributeType: { uuid: 'anew' }, value: 'x' },
  ])
})

describe('the field of an attribute', () => {
  it.each([
    [formats.text, 'Farmer', 'Farmer', true],
    [formats.freeText, ' Farmer', 'Farmer', false],
    [formats.patternedText, `P${'1'.repeat(60)}`, `P${'1'.repeat(60)}`, true],
    [formats.patternedText, '12', '12', false],
    [formats.integer, '0', '0', true],
    [formats.integer, '1.5', '1.5', false],
    [formats.decimal, '1.05', '1.05', true],
  ])('of the format %s takes %j as %j (valid: %s), and can be cleared', async (format, typed, value, isValid) => {
    const handleUpdate = vi.fn()
    const { input, written, targetModel } = aField(format, undefined, { handleUpdate })
    await userEvent.type(input, typed)
    expect([written(), input.checkValidity(), handleUpdate.mock.calls]).toEqual([{ value }, isValid, []])
    await userEvent.clear(input)
    await userEvent.tab()
    expect([written(), 'work' in targetModel, handleUpdate.mock.calls]).toEqual([{ voided: true }, true, [['work']]])
  })

  it('is a text box where the configuration has a pattern for a number', async () => {
    const { input, written } = aField(formats.integer, undefined, {
      fieldValidation: { work: { pattern: '0\\d+', errorMessage: 'Begins with 0' } },
    })
    await userEvent.type(input, '007')
    expect([input.type, input.title, written()]).toEqual(['text', 'Begins with 0', { value: '007' }])
  })

  it("offers the host's suggestions for a text", async () => {
    const getAutoCompleteList = vi.fn(async () => ({ data: { results: ['Weaver'] } }))
    const { input, written } = aField(formats.text, undefined, {
      isAutoComplete: () => true,
      getAutoCompleteList,
      getDataResults: ({ results = [] }) => results,
    })
    await userEvent.type(input, 'we')
    await userEvent.click(await screen.findByRole('option'))
    expect([written(), getAutoCompleteList.mock.calls]).toEqual([
      { value: 'Weaver' },
      [['work', 'we', 'personAttribute']],
    ])
  })

  it.each([formats.boolean, formats.programBoolean])('that must be answered takes a no: %s', async format => {
    const [attribute] = mapped([{ uuid: 't', name: 'work', format }], ['work'])
    const { input } = aField(format, undefined, { attribute })
    expect(input.validationMessage).toBe('ATTRIBUTE_YES_OR_NO_KEY')
    await userEvent.dblClick(input)
    expect([input.checked, input.checkValidity()]).toEqual([false, true])
    cleanup()
    expect(aField(format, 'false', { attribute }).input.checkValidity()).toBe(true)
  })

  it('tells an untouched box from an unticked one, and takes a day as it is typed', async () => {
    const box = aField(formats.boolean)
    expect(box.written()).toEqual({ voided: true })
    await tickAndUntick(box.input)
    expect(box.written()).toEqual({ value: 'false' })
    cleanup()
    const day = aField(formats.programDate)
    fireEvent.change(day.input, { target: { value: '2017-03-05' } })
    expect(day.written()).toEqual({ value: '2017-03-05' })
  })

  it('keeps a saved answer that is no longer on offer, also after another was tried', async () => {
    const { input, written } = aField(formats.concept, { conceptUuid: 'a9', value: 'Porter' })
    await userEvent.selectOptions(input, 'Weaver')
    expect(written()).toEqual({ value: 'Weaver', hydratedObject: 'a2' })
    await userEvent.selectOptions(input, '')
    expect(written()).toEqual({ voided: true })
    await userEvent.selectOptions(input, 'Porter')
    expect(written()).toEqual({ value: 'Porter', hydratedObject: 'a9' })
  })

  it("writes a program's answer as its uuid, obeys the host, and has no input for an unknown format", async () => {
    const coded = aField(formats.conceptUuid)
    await userEvent.selectOptions(coded.input, 'Farmer')
    expect(coded.written()).toEqual({ value: 'a1' })
    cleanup()
    expect(aField(formats.text, 'x', { isReadOnly: name => name === 'work' }).input.disabled).toBe(true)
    cleanup()
    const unknown = aField('org.openmrs.Location', 7)
    expect([unknown.input, unknown.written()]).toEqual([null, { value: '7' }])
  })
})
