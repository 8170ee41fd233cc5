import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServicesContext } from '../../page/screen'
import { clock } from '../../util/dates/clock'
import { Datepicker } from './Datepicker'
import { DateTimePicker } from './DateTimePicker'
import { MonthYearPicker } from './MonthYearPicker'

beforeEach(
  () => void vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 11, 26, 9) }),
)
afterEach(cleanup)
afterEach(() => void vi.useRealTimers())

const services = {
  clock,
  $zanvikTranslate: {
    translate: (key: string) => (key === 'MONTHS' ? 'Jan,Feb,Mar,Apr,May,Jun,Jul,Aug,Sep,Oct,Nov,Dec' : key),
  },
}

interface PickerProps {
  model: string
  onChange: (model: string) => void
}

/** Draws a picker over a value that follows what is picked; answers what has been written. */
function edit(Picker: React.ComponentType<PickerProps>, first: string) {
  const written = vi.fn()
  function Editor() {
    const [model, setModel] = useState(first)
    const change = (next: string) => {
      written(next)
      setModel(next)
    }
    return <Picker model={model} onChange={change} />
  }
  const { container } = render(<Editor />, {
    wrapper: ({ children }) => <ServicesContext value={services}>{children}</ServicesContext>,
  })
  const inputs = [...container.querySelectorAll<HTMLInputElement>('input, select')]
  const set = (index: number, value: string) =>
    fireEvent.change(inputs[index] as HTMLInputElement, { target: { value } })
  return { written, inputs, set }
}

it('keeps a stored date-time as it is until a part is changed', () => {
  const { written, inputs, set } = edit(DateTimePicker, '2026-03-05T14:30:45')
  expect(inputs.map(input => input.value)).toEqual(['2026-03-05', '14:30'])
  expect([written.mock.calls, inputs[0]?.max]).toEqual([[], '2026-12-26'])
  set(1, '15:00')
  expect(written).toHaveBeenLastCalledWith('2026-03-05 15:00')
})

it('takes the day of today on a page that stood open overnight', () => {
  const { inputs } = edit(DateTimePicker, '')
  act(() => void vi.advanceTimersByTime(24 * 60 * 60_000))
  expect(inputs[0]?.max).toBe('2026-12-27')
})

it('marks half a date-time, keeps its half and empties with both', () => {
  const { written, inputs, set } = edit(DateTimePicker, '')
  set(0, '2026-03-05')
  expect(written).toHaveBeenLastCalledWith('Invalid Datetime')
  expect([inputs[0]?.value, inputs[1]?.className]).toEqual(['2026-03-05', 'input illegalValue'])
  set(1, '09:05')
  expect(written).toHaveBeenLastCalledWith('2026-03-05 09:05')
  set(0, '')
  set(1, '')
  expect(written).toHaveBeenLastCalledWith('')
})

it('writes a month of a year, and offers the years around today and the stored one', () => {
  const { written, inputs, set } = edit(MonthYearPicker, '2004-3-01')
  const [month, year] = inputs
  expect([month, year].map(list => list?.querySelector<HTMLOptionElement>('option:checked')?.textContent)).toEqual([
    'Mar',
    '2004',
  ])
  const years = [...(year?.querySelectorAll('option') ?? [])].map(option => option.textContent)
  expect([years[0], years[2], years.at(-1)]).toEqual(['CHOOSE_YEAR_KEY', '2031', '2011'])
  set(1, '1')
  expect(written).toHaveBeenLastCalledWith('2031-3-01')
  set(0, '')
  expect(written).toHaveBeenLastCalledWith('Invalid Date')
  expect(month?.className).toBe('input illegalValue')
  expect(screen.getAllByRole('combobox')).toHaveLength(2)
})

it('holds a day as a text of its own format, within limits that may move with today', () => {
  const { written, inputs, set } = edit(Datepicker, '05-03-2026')
  const [field] = inputs
  expect([field?.value, field?.min]).toEqual(['2026-03-05', '1906-12-26'])
  set(0, '2026-11-09')
  expect(written).toHaveBeenLastCalledWith('09-11-2026')
  set(0, '')
  expect(written).toHaveBeenLastCalledWith('')
})
