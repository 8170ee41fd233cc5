import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Button } from './Button'
import { Choice } from './Choices'
import { isHalfTyped } from './DateField'
import { Field } from './Field'
import { Input, Select } from './inputs'
import type { Option } from './option'
import { SearchList, TagList } from './SearchList'
import { ownPress } from './singlePress'

afterEach(cleanup)

const villages: Option[] = ['Bhadaure', 'Rampur', 'Rampurwa', 'Évora'].map(label => ({ value: label, label }))

interface Given {
  first?: Option | null
  options?: Option[]
  told: (value: Option | null) => void
}

function Village({ first = null, options = villages, told }: Given) {
  const [value, setValue] = useState(first)
  const change = (next: Option | null) => {
    told(next)
    setValue(next)
  }
  return (
    <Field label="Village">
      <SearchList options={options} value={value} onChange={change} nothingFound="No such village" />
    </Field>
  )
}

/** A slip behind a name, where the caret was put. */
const atEnd = { initialSelectionStart: 6 }

const village = () => screen.getByRole<HTMLInputElement>('combobox', { name: 'Village' })

test('a search list offers what matches, and only Enter or a press chooses', async () => {
  const told = vi.fn()
  render(<Village told={told} />)
  await userEvent.type(village(), 'ramp')
  expect(screen.getAllByRole('option').map(option => option.textContent)).toEqual(['Rampur', 'Rampurwa'])
  await userEvent.tab()
  expect([told.mock.calls, village().value]).toEqual([[], ''])
  await userEvent.type(village(), 'ramp{ArrowDown}{Enter}')
  expect(told).toHaveBeenLastCalledWith(villages[2])
  expect(village().value).toBe('Rampurwa')
  await userEvent.clear(village())
  await userEvent.type(village(), 'evo')
  await userEvent.click(screen.getByRole('option', { name: 'Évora' }))
  expect(village().value).toBe('Évora')
})

test('the whole name of an option chooses it when the list is left, in place of the one before', async () => {
  const told = vi.fn()
  render(<Village first={villages[0]} told={told} />)
  await userEvent.clear(village())
  await userEvent.type(village(), 'rampur ')
  await userEvent.tab()
  expect([told.mock.lastCall, village().value]).toEqual([[villages[1]], 'Rampur'])
})

test.each([
  ['avó{Enter}', 'Avó'],
  ['AVÓ{Tab}', 'Avó'],
  ['avô{Tab}', 'Avô'],
  ['avo{Tab}', ''],
])('of two answers that only an accent tells apart, %s chooses "%s"', async (keys, chosen) => {
  const options = ['Avô', 'Avó'].map(label => ({ value: label, label }))
  render(<Village options={options} told={vi.fn()} />)
  await userEvent.type(village(), keys)
  await userEvent.tab()
  expect(village().value).toBe(chosen)
})

test.each([
  ['rampur{Escape}{Enter}', 'Rampur', ['Rampur']],
  ['Rmapur{Enter}{Enter}', 'Rmapur', []],
  ['ramp{Escape}{Enter}', 'ramp', []],
  ['ramp{Escape}{Enter}{Enter}{Enter}', 'Rampur', ['Rampur']],
])('after %s the list shows %s, and a form around it is submitted with %j', async (keys, shown, submitted) => {
  const submit = vi.fn()
  const told = vi.fn()
  render(
    <form
      onSubmit={event => {
        event.preventDefault()
        submit(told.mock.lastCall?.[0]?.label)
      }}
    >
      <Village first={villages[3]} told={told} />
      <button type="submit">Log in</button>
    </form>,
  )
  await userEvent.type(village(), keys, { initialSelectionStart: 0, initialSelectionEnd: 5 })
  expect([village().value, submit.mock.calls.flat()]).toEqual([shown, submitted])
})

test('leaving or escaping a search list keeps the value, emptying it takes the value away', async () => {
  const told = vi.fn()
  render(<Village first={villages[1]} told={told} />)
  for (const keys of ['x{Escape}{Escape}', 'x{Backspace}']) {
    await userEvent.type(village(), keys, atEnd)
    await userEvent.tab()
  }
  expect([told.mock.calls, village().value]).toEqual([[], 'Rampur'])
  await userEvent.clear(village())
  expect(told).toHaveBeenCalledExactlyOnceWith(null)
})

test('a text that names nothing takes the earlier value along where that must not come back unseen', async () => {
  const told = vi.fn()
  render(<SearchList options={villages} value={villages[1] ?? null} onChange={told} forgetsValue />)
  const input = screen.getByRole('combobox')
  await userEvent.type(input, 'x{Backspace}{Tab}', atEnd)
  expect(told).not.toHaveBeenCalled()
  await userEvent.type(input, 'x{Tab}', atEnd)
  expect(told).toHaveBeenCalledExactlyOnceWith(null)
})

test.each([
  ['{Escape}', [false]],
  ['rampur{Escape}{Escape}', [true, false]],
])('of %s only what closes a list in view is kept from the dialog around the field', async (keys, closed) => {
  const heard: boolean[] = []
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a dialog
    <div onKeyDown={event => event.key === 'Escape' && heard.push(event.defaultPrevented)}>
      <SearchList aria-label="Village" options={villages} value={null} onChange={vi.fn()} minimumLength={2} />
    </div>,
  )
  await userEvent.type(village(), keys)
  expect([heard, village().value]).toEqual([closed, keys.replaceAll('{Escape}', '')])
})

test('Home and End move in the text of a search list, also while it is open', async () => {
  render(<Village told={vi.fn()} />)
  await userEvent.type(village(), 'pur{Home}ram{End}w')
  expect(village().value).toBe('rampurw')
})

test('a search list opens at what is chosen, so that Enter alone changes nothing', async () => {
  const options = [{ value: 'Evora', label: 'Evora' }, ...villages]
  render(<Village first={villages[3]} options={options} told={vi.fn()} />)
  await userEvent.click(village())
  await userEvent.keyboard('{Enter}')
  expect(village().value).toBe('Évora')
})

test('what is typed after a press into a chosen answer takes its place, and a second press corrects it', async () => {
  render(<Village first={villages[1]} told={vi.fn()} />)
  await userEvent.click(village())
  await userEvent.keyboard('bhadaure{Tab}')
  expect(village().value).toBe('Bhadaure')
  await userEvent.click(village())
  await userEvent.keyboard('rampur{Enter}')
  // The focus has stayed there.
  await userEvent.click(village())
  await userEvent.keyboard('bhadaure{Tab}')
  expect(village().value).toBe('Bhadaure')
  await userEvent.click(village())
  await userEvent.click(village())
  await userEvent.keyboard('x')
  expect(village().value).toBe('Bhadaurex')
})

test('a tag list adds answers that are not chosen yet, and removes one at a time', async () => {
  const change = vi.fn()
  const chosen = villages.slice(0, 2)
  render(
    <TagList
      options={villages}
      values={chosen}
      onChange={change}
      removeLabel={label => `Remove ${label}`}
      aria-label="Villages"
    />,
  )
  await userEvent.type(screen.getByRole('combobox'), 'r{Enter}')
  expect(change).toHaveBeenLastCalledWith([...chosen, villages[2]])
  // By keyboard: two quick presses in one place are a double one.
  fireEvent.click(screen.getByRole('button', { name: 'Remove Bhadaure' }))
  expect(change).toHaveBeenLastCalledWith([villages[1]])
})

function Villages() {
  const [values, setValues] = useState<readonly Option[]>(villages)
  return <TagList options={villages} values={values} onChange={setValues} removeLabel={label => `Remove ${label}`} />
}

test('the whole name of an answer chooses it when a tag list is left, and other text goes', async () => {
  const change = vi.fn()
  const shared = { options: villages, values: [], onChange: change, removeLabel: String }
  render(<TagList {...shared} />)
  const user = userEvent.setup()
  for (const text of ['rampur', 'ramp']) {
    await user.type(screen.getByRole('combobox'), text)
    await user.tab()
    expect(screen.getByRole<HTMLInputElement>('combobox').value).toBe('')
  }
  expect(change).toHaveBeenCalledExactlyOnceWith([villages[1]])
  // The new tag moves the page: not from under the finger that is just pressing something there.
  await user.type(screen.getByRole('combobox'), 'bhadaure')
  await user.pointer({ keys: '[MouseLeft>]', target: document.body })
  expect(change).toHaveBeenCalledOnce()
  await user.pointer('[/MouseLeft]')
  expect(change).toHaveBeenLastCalledWith([villages[0]])
  // A press that has dragged something is over, too.
  await user.type(screen.getByRole('combobox'), 'rampurw')
  fireEvent.mouseDown(document.body)
  await user.keyboard('a{Tab}')
  expect(change).toHaveBeenLastCalledWith([villages[2]])
})

test('what is typed in a tag list waits for its answers, also after it was left', async () => {
  const change = vi.fn()
  const shared = { values: [], onChange: change, removeLabel: String }
  const { rerender } = render(<TagList {...shared} options={[]} isAwaited />)
  const input = screen.getByRole<HTMLInputElement>('combobox')
  await userEvent.type(input, 'rampur')
  await userEvent.tab()
  expect(input.value).toBe('rampur')
  rerender(<TagList {...shared} options={villages} />)
  expect(change).toHaveBeenCalledExactlyOnceWith([villages[1]])
  expect(input.value).toBe('')
})

test('a double press removes one tag, not the one that takes its place as well, also within a label', () => {
  render(
    // biome-ignore lint/a11y/noLabelWithoutControl: pages that are not ours put one around the list
    <label>
      <Villages />
    </label>,
  )
  const buttons = () => screen.getAllByRole('button', { name: /^Remove/ })
  for (const detail of [1, 2]) fireEvent.click(buttons()[1] as HTMLElement, { detail, clientX: 200 })
  expect(buttons()).toHaveLength(3)
})

test('a button does not take the second press that was meant for the one before it, but all of its own', () => {
  const save = vi.fn()
  const draw = (isOpen: boolean) => (isOpen ? <Button key="save" onClick={ownPress(save)} /> : <Button key="open" />)
  const { rerender } = render(draw(false))
  const press = () => fireEvent.click(screen.getByRole('button'), { detail: 1, clientX: 400 })
  press()
  rerender(draw(true))
  press()
  expect(save).not.toHaveBeenCalled()
  press()
  press()
  expect(save).toHaveBeenCalledTimes(2)
  rerender(draw(false))
  press()
  rerender(draw(true))
  fireEvent.input(document.body)
  press()
  expect(save).toHaveBeenCalledTimes(3)
})

test.each([
  ['pointer', 1, 0],
  ['keyboard', 0, 0],
  ['pointer, the second before a busy page has heard of the first,', 1, 700],
])('a double press by %s chooses an answer, and only a later one takes it back', (_, detail, pause) => {
  const change = vi.fn()
  const draw = (value: string | null) => <Choice options={villages} value={value} onChange={change} />
  const { rerender } = render(draw(null))
  let time = Date.now() - 2 * pause
  const press = (name: string) => {
    const button = screen.getByRole('button', { name })
    const click = createEvent.click(button, { detail })
    time += pause
    Object.defineProperty(click, 'timeStamp', { value: time })
    fireEvent(button, click)
  }
  press('Rampur')
  rerender(draw('Rampur'))
  press('Rampur')
  expect(change.mock.calls).toEqual([['Rampur']])
  fireEvent.input(document.body)
  press('Rampur')
  expect(change).toHaveBeenLastCalledWith(null)
})

test('a list with nothing chosen does not show its first option as chosen', async () => {
  const change = vi.fn()
  render(<Select aria-label="Village" options={villages} value={null} onChange={change} />)
  const list = screen.getByRole<HTMLSelectElement>('combobox')
  expect(list.selectedOptions[0]?.textContent).toBe('')
  await userEvent.selectOptions(list, 'Bhadaure')
  expect(change).toHaveBeenCalledWith('Bhadaure')
})

test('a field names its control and tells it what is wrong', () => {
  render(
    <Field label="Temperature" required error="Must be between 25 and 45">
      <Input type="number" value="384" />
    </Field>,
  )
  const input = screen.getByLabelText('Temperature')
  expect(input.getAttribute('aria-invalid')).toBe('true')
  expect(document.getElementById(input.getAttribute('aria-describedby') ?? '')?.textContent).toBe(
    'Must be between 25 and 45',
  )
})

function Day({ told }: { told: (day: string, isHalf: boolean) => void }) {
  const [day, setDay] = useState('2026-12-20')
  const change = (next: string, input: HTMLInputElement) => {
    told(next, isHalfTyped(input))
    setDay(next)
  }
  return (
    <Field label="Day">
      <Input type="date" min="" value={day} onChange={change} />
    </Field>
  )
}

test.each([
  ['its field is left', (day: HTMLElement) => fireEvent.blur(day)],
  ['Enter is pressed', (day: HTMLElement) => fireEvent.keyDown(day, { key: 'Enter' })],
])("a year is nobody's business before it is whole, and two digits mean this century once %s", (_, settle) => {
  const told = vi.fn()
  render(<Day told={told} />)
  const day = screen.getByLabelText<HTMLInputElement>('Day')
  const type = (value: string) => fireEvent.change(day, { target: { value } })
  type('0002-12-28')
  type('0026-12-28')
  expect([told.mock.lastCall, day.value, day.checkValidity()]).toEqual([['', true], '0026-12-28', false])
  settle(day)
  expect([told.mock.lastCall, day.value]).toEqual([['2026-12-28', false], '2026-12-28'])
  type('0202-12-28')
  settle(day)
  expect([told.mock.lastCall, day.value, day.checkValidity()]).toEqual([['', true], '0202-12-28', false])
})

test.each([
  ['0092-04-05', '2026-12-30', '1992-04-05'],
  ['0027-04-05', '2026-12-30', '2027-04-05'],
  ['0045-04-05', undefined, '1945-04-05'],
])('%s is, in a field up to %s, %s', (typed, max, meant) => {
  const told = vi.fn()
  render(<Input type="date" aria-label="Birth" max={max} value="" onChange={told} />)
  const birth = screen.getByLabelText('Birth')
  fireEvent.change(birth, { target: { value: typed } })
  fireEvent.blur(birth)
  expect(told.mock.lastCall?.[0]).toBe(meant)
})

test('a date that is left half typed is told of, and so is that the half is erased', () => {
  const told = vi.fn()
  render(<Day told={told} />)
  const day = screen.getByLabelText<HTMLInputElement>('Day')
  fireEvent.change(day, { target: { value: '' } })
  told.mockClear()
  for (const badInput of [true, true, false, false]) {
    Object.defineProperty(day, 'validity', { value: { badInput }, configurable: true })
    fireEvent.blur(day)
  }
  expect(told.mock.calls).toEqual([
    ['', true],
    ['', false],
  ])
})
