import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createRef } from 'react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { Scripts } from '../../../../../common/page/scripts/scripts'
import { setHost } from '../../published/host'
import { aHost } from '../../testForms'
import { AutoComplete, DropDown } from './AutoComplete'
import { Buttons } from './Buttons'
import { FreeTextAutoComplete } from './FreeTextAutoComplete'
import { RadioButton } from './RadioButton'

afterEach(cleanup)

const [malaria, measles] = ['Malaria', 'Measles'].map(display => ({ uuid: display.toLowerCase(), display })) as [
  object,
  object,
]
const MISSING = [{ type: 'error', message: 'mandatory' }]
const type = (text: string) => userEvent.type(screen.getByRole('combobox'), text)
const pick = (name: string) => userEvent.click(screen.getByRole('option', { name }))
const offered = () => screen.queryAllByRole('option').map(option => option.textContent)

function aServer() {
  const get = vi.fn().mockResolvedValue({ data: { results: [{ uuid: 'b', display: 'Back & neck' }] } })
  const host = aHost(new Scripts())
  setHost({ ...host, http: { ...host.http, get } })
  return { get, searched: () => get.mock.calls.map(([url]) => url.split('/concept?v=full&q=')[1]) }
}

describe('AutoComplete outside a form', () => {
  it('searches the server from two characters on, and offers only what the last text has found', async () => {
    const { get, searched } = aServer()
    let answerLate = (_: unknown) => {}
    get.mockReturnValueOnce(new Promise(done => (answerLate = done)))
    const report = vi.fn()
    render(<AutoComplete onValueChange={report} />)
    await type('b &')
    await waitFor(() => expect(offered()).toEqual(['Back & neck']))
    await act(async () => answerLate({ data: { results: [{ uuid: 'a', display: 'Late' }] } }))
    expect([offered(), searched()]).toEqual([['Back & neck'], ['b%20', 'b%20%26']])
    await userEvent.keyboard('{Enter}')
    expect(report.mock.calls).toEqual([[{ uuid: 'b', display: 'Back & neck' }, []]])
    expect(screen.getByRole('combobox')).toHaveProperty('value', 'Back & neck')
  })

  it('without a least length searches at the focus, keeps answers when asked to, and offers nothing after a failure', async () => {
    const { get, searched } = aServer()
    render(<AutoComplete minimumInput={0} cache />)
    expect(searched()).toEqual([])
    await userEvent.click(screen.getByRole('combobox'))
    await waitFor(() => expect(offered()).toEqual(['Back & neck']))
    get.mockRejectedValue(new Error('No answer'))
    await userEvent.keyboard('x')
    expect(offered()).toEqual([])
    await userEvent.keyboard('{Backspace}')
    await waitFor(() => expect([offered(), searched()]).toEqual([['Back & neck'], ['', 'x']]))
  })

  it('keeps several of the given options, and reports them with what its checks find', async () => {
    const report = vi.fn()
    const ref = createRef<{ getValue(): readonly object[] }>()
    render(
      <AutoComplete
        asynchronous={false}
        options={[malaria, measles]}
        multiSelect
        validations={['mandatory']}
        onValueChange={report}
        ref={ref}
      />,
    )
    await type('m')
    expect([offered(), screen.getByText('Type to search')]).toEqual([[], expect.anything()])
    await userEvent.keyboard('e')
    await pick('Measles')
    expect([offered(), ref.current?.getValue()]).toEqual([[], [measles]])
    await type('{Backspace}')
    expect(report.mock.calls).toEqual([
      [[measles], []],
      [[], MISSING],
    ])
    expect(document.querySelector('.form-builder-error')).not.toBeNull()
  })

  it.each([
    [{}, [], false],
    [{ value: malaria }, [[malaria, []]], false],
    [{ validateForm: true }, [[undefined, MISSING]], false],
    [{ formFieldPath: 'Vitals.1/4-1' }, [[undefined, MISSING]], true],
  ])('first shown with %j reports %j', (given, reports, isMarked) => {
    const report = vi.fn()
    render(<DropDown options={[malaria]} validations={['mandatory']} onValueChange={report} {...given} />)
    expect([report.mock.calls, document.querySelector('.form-builder-error') !== null]).toEqual([reports, isMarked])
  })
})

it('buttons mark what is missing once they are to check it or their value has gone, not when their page is drawn anew', () => {
  const draw = (given: object = {}) => (
    <Buttons options={[malaria]} validations={['mandatory']} onValueChange={() => {}} {...given} />
  )
  const isMarked = () => document.querySelector('.form-builder-error') !== null
  const { rerender, unmount } = render(draw())
  const marks = [{}, { validate: true }].map(given => {
    rerender(draw(given))
    return isMarked()
  })
  expect(marks).toEqual([false, true])
  unmount()
  const answered = render(draw({ value: malaria }))
  answered.rerender(draw({ value: undefined }))
  expect(isMarked()).toBe(true)
})

it('DropDown offers all at once, also options that come late, and follows the value that its host gives', async () => {
  const report = vi.fn()
  const { rerender } = render(<DropDown options={[]} onValueChange={report} />)
  rerender(<DropDown options={[malaria, measles]} onValueChange={report} />)
  await userEvent.selectOptions(screen.getByRole('combobox'), 'Measles')
  expect([report.mock.calls, offered()]).toEqual([[[measles, []]], ['', 'Malaria', 'Measles']])
  rerender(<DropDown options={[malaria, measles]} value={{ ...malaria }} onValueChange={report} />)
  expect(screen.getByRole('option', { selected: true }).textContent).toBe('Malaria')
})

it('FreeTextAutoComplete offers a text of one’s own after the known ones, and takes a new value only with new options', async () => {
  const onChange = vi.fn()
  const options = [{ value: 'Backache', label: 'Backache' }]
  const given = { onChange, type: 'label', translationKey: 'KEY', locale: 'fr' }
  const { rerender } = render(<FreeTextAutoComplete {...given} options={options} />)
  await type('Back')
  expect(offered()).toEqual(['Backache', 'Back'])
  await pick('Back')
  expect(onChange.mock.calls).toEqual([[{ value: 'Back', label: 'Back' }, 'label', 'KEY', 'fr']])
  rerender(<FreeTextAutoComplete {...given} options={options} value="Neck" />)
  expect(screen.getByRole('combobox')).toHaveProperty('value', 'Back')
  rerender(<FreeTextAutoComplete {...given} options={[...options]} value="Neck" />)
  expect(screen.getByRole('combobox')).toHaveProperty('value', 'Neck')
  const told = { value: 'Heel', label: 'Heel' }
  rerender(<FreeTextAutoComplete {...given} options={[...options]} value={told} />)
  // None of those on offer is marked, so the key changes nothing.
  await userEvent.click(screen.getByRole('combobox'))
  expect(offered()).toEqual(['Backache'])
  await userEvent.keyboard('{Enter}')
  expect([screen.getByRole('combobox'), onChange.mock.calls.length]).toMatchObject([{ value: 'Heel' }, 1])
})

it('RadioButton reports the value of what is clicked, and nothing by itself', async () => {
  const report = vi.fn()
  const options = [
    { name: 'Yes', value: true },
    { name: 'No', value: false },
  ]
  render(<RadioButton options={options} value={true} validations={['mandatory']} onValueChange={report} />)
  await userEvent.click(screen.getByLabelText('No'))
  expect([report.mock.calls, screen.getByRole('radio', { checked: true })]).toEqual([
    [[false, []]],
    screen.getByLabelText('No'),
  ])
})
