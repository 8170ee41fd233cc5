import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { anObs, aSection, saved } from '../../../testForms'
import { Form } from '../../Form'
import { showForm } from '../testForm'

afterEach(cleanup)

const results = [
  { id: 11, name: 'Village Clinic' },
  { id: 12, name: 'District Hospital' },
]
const aList = (id: number, conceptHandler: string, flags = {}) =>
  anObs(id, 'Complex', { concept: { conceptHandler }, flags })

it('locations and providers come from the server, and are stored by number', async () => {
  const get = vi.fn().mockResolvedValue({ data: { results } })
  const controls = [
    aList(1, 'LocationObsHandler'),
    aList(2, 'ProviderObsHandler', { style: 'autocomplete', URL: '/midwives' }),
  ]
  const { values } = showForm(controls, { observations: [saved('1-0', '12'), saved('2-0', 99)], http: { get } })
  expect(await screen.findByDisplayValue('District Hospital')).toBeTruthy()
  expect(get.mock.calls.map(([url]) => url.replace('https://clinic.example', ''))).toEqual([
    '/openmrs/ws/rest/v1/location?v=custom:(id,name,uuid)',
    '/midwives',
  ])
  expect(screen.getByDisplayValue('No. 99 (name not available)')).toBeTruthy()
  expect(values()).toEqual({ '1-0': '12', '2-0': 99 })
  await userEvent.selectOptions(screen.getByLabelText('Control 1'), 'Village Clinic')
  const search = screen.getByRole('combobox', { name: 'Control 2' })
  await userEvent.clear(search)
  await userEvent.type(search, 'dis{Enter}')
  expect(values()).toEqual({ '1-0': 11, '2-0': 12 })
})

it('a provider is chosen among providers, also where the list of locations is left from another concept', async () => {
  const get = vi.fn().mockResolvedValue({ data: { results } })
  const left = { URL: '/openmrs/ws/rest/v1/location?v=custom:(id,name,uuid)', style: 'dropdown' }
  showForm([aList(1, 'ProviderObsHandler', left)], { http: { get } })
  expect(await screen.findByText('Village Clinic')).toBeTruthy()
  expect(get).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('/provider?'), expect.anything())
})

it.each(['Enter', 'Tab'])(
  '%s after a whole name chooses who has it, also below somebody whose name holds it',
  async key => {
    const results = ['Phulmaya Negi', 'Maya Negi'].map((name, id) => ({ id, name }))
    const get = vi.fn().mockResolvedValue({ data: { results } })
    const { values } = showForm([aList(1, 'ProviderObsHandler', { style: 'autocomplete' })], { http: { get } })
    await userEvent.type(screen.getByRole('combobox'), `maya negi{${key}}`)
    expect(values()).toEqual({ '1-0': 1 })
  },
)

it('a list on its way is not called empty, and a whole name waits for it, also where it fails or its form is put away', async () => {
  let [answer, fail] = [(_: unknown) => {}, () => {}]
  const get = vi.fn(() => new Promise<never>((resolve, reject) => ([answer, fail] = [resolve as never, reject])))
  const { container, errors, values } = showForm([aList(1, 'ProviderObsHandler', { style: 'autocomplete' })], {
    http: { get },
  })
  const input = () => screen.getByRole<HTMLInputElement>('combobox')
  await userEvent.type(input(), 'Maya Negi')
  expect(screen.queryByText('No Results Found')).toBeNull()
  await userEvent.tab()
  cleanup()
  // A save would go without it.
  expect([values(), errors()]).toEqual([{}, ['awaited']])
  render(<Form container={container} />)
  await act(async () => fail())
  expect([input().value, errors()]).toEqual(['Maya Negi', ['awaited']])
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  answer({ data: { results: [{ id: 7, name: 'Maya Negi' }] } })
  await vi.waitFor(() => expect(values()).toEqual({ '1-0': 7 }))
  expect(errors()).toBeUndefined()
  await userEvent.type(input(), 'xx')
  expect(screen.getByText('No Results Found')).toBeTruthy()
})

it('without the server a stored value stays, is seen to be there, and can be cleared and put back', async () => {
  const controls = [aList(1, 'LocationObsHandler'), aList(2, 'LocationObsHandler', { style: 'autocomplete' })]
  const get = vi.fn().mockRejectedValue(new Error('No answer'))
  const { values } = showForm(controls, { observations: [saved('1-0', 12), saved('2-0', '7')], http: { get } })
  expect(await screen.findByText('Failed to fetch location data')).toBeTruthy()
  const list = screen.getByDisplayValue('No. 12 (name not available)')
  expect(screen.getByDisplayValue('No. 7 (name not available)')).toBeTruthy()
  expect(values()).toEqual({ '1-0': 12, '2-0': '7' })
  await userEvent.selectOptions(list, '')
  expect(values()['1-0']).toBeUndefined()
  await userEvent.selectOptions(list, 'No. 12 (name not available)')
  expect(values()['1-0']).toBe(12)
  expect(screen.getAllByText(/answers come from the server/)).toHaveLength(2)
  get.mockResolvedValue({ data: { results } })
  await userEvent.click(screen.getAllByRole('button', { name: 'Try again' })[0] as HTMLElement)
  expect(await screen.findByDisplayValue('District Hospital')).toBeTruthy()
  expect(screen.getAllByText(/answers come from the server/)).toHaveLength(1)
})

it('that failure neither marks an untouched form nor shuts the section just opened, as it comes or goes', async () => {
  vi.useFakeTimers()
  showForm([anObs(1, 'Text', { flags: { mandatory: true } }), aSection(2, [aList(3, 'LocationObsHandler')])], {
    collapse: true,
  })
  const section = screen.getByRole('button', { name: 'Control 2' })
  const shown = () => [
    screen.getByRole('status').textContent,
    section.ariaExpanded,
    screen.queryByText('Must be filled in'),
  ]
  fireEvent.click(section)
  await act(() => vi.advanceTimersByTimeAsync(100))
  expect(shown()).toEqual(['Failed to fetch location data', 'true', null])
  await act(() => vi.advanceTimersByTimeAsync(4000))
  expect(shown()).toEqual(['', 'true', null])
  vi.useRealTimers()
})
