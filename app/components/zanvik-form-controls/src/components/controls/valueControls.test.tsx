import { cleanup, fireEvent, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it } from 'vitest'
import { anObs, saved } from '../../testForms'
import { getRange } from './range'
import { showForm } from './testForm'

afterEach(cleanup)

const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
const give = (name: string, value: string) => fireEvent.change(field(name), { target: { value } })

describe('numbers, texts and dates', () => {
  it('leave what was stored as it is, and report what is typed as text', async () => {
    const observations = [
      saved('1-0', 7),
      saved('2-0', '2026-12-01'),
      saved('3-0', '2026-12-01 09:30'),
      saved('4-0', 0),
    ]
    const controls = [anObs(1, 'Numeric'), anObs(2, 'Date'), anObs(3, 'Datetime'), anObs(4, 'Numeric'), anObs(5)]
    const { values } = showForm(controls, { observations })
    expect([
      field('Control 1').value,
      field('Control 2').value,
      field('Date').value,
      field('Time').value,
      field('Control 4').value,
    ]).toEqual(['7', '2026-12-01', '2026-12-01', '09:30', '0'])
    expect(values()).toEqual({ '1-0': 7, '2-0': '2026-12-01', '3-0': '2026-12-01 09:30', '4-0': 0 })
    await userEvent.type(field('Control 1'), '.5')
    await userEvent.type(field('Control 5'), ' two words ')
    give('Control 2', '')
    expect(field('Control 5').value).toBe(' two words ')
    expect(values()).toEqual({
      '1-0': '7.5',
      '2-0': undefined,
      '3-0': '2026-12-01 09:30',
      '4-0': 0,
      '5-0': 'two words',
    })
  })

  it('stop the save while a number is none, also after the form was closed, and void nothing', async () => {
    const controls = [anObs(1, 'Numeric')]
    const first = showForm(controls, { observations: [saved('1-0', 6)] })
    await userEvent.type(field('Control 1'), ',5')
    const { observations } = first.container.getValue()
    expect([first.errors(), observations[0]?.voided]).toEqual([['Not a number'], false])
    cleanup()
    const { errors, values } = showForm(controls, { observations })
    expect([field('Control 1').value, errors()]).toEqual(['6,5', ['Not a number']])
    expect(screen.getByText('Not a number')).toBeTruthy()
    give('Control 1', '6.5')
    expect([values(), errors()]).toEqual([{ '1-0': '6.5' }, undefined])
  })

  it('that are none bring an example which their field takes', () => {
    const labels = { FORM_NOT_A_NUMBER: 'Par exemple 1,5', FORM_NOT_A_WHOLE_NUMBER: 'Par exemple 12' }
    const controls = [true, false].map((allowDecimal, index) =>
      anObs(index + 1, 'Numeric', { concept: { properties: { allowDecimal } } }),
    )
    showForm(controls, { translations: { labels } })
    for (const name of ['Control 1', 'Control 2']) give(name, 'beaucoup')
    expect(screen.getAllByText(/^Par exemple/).map(({ textContent }) => textContent)).toEqual(Object.values(labels))
  })

  it('have their bounds beside them as they must be typed', async () => {
    document.documentElement.lang = 'fr'
    const { errors } = showForm([anObs(1, 'Numeric', { lowNormal: 1.005, hiNormal: 1.025, hiAbsolute: 1.125 })])
    const shown = (text: string) => screen.queryAllByText(text).length
    expect(shown('(1,005 - 1,025)')).toBe(1)
    await userEvent.type(field('Control 1'), '1,126')
    expect([errors()?.length, shown('Must be at most 1,125')]).toEqual([1, 1])
    document.documentElement.lang = 'en'
  })

  it('stop the save while a date is not whole, and void nothing', () => {
    const { container, errors, values } = showForm([anObs(1, 'Date')], { observations: [saved('1-0', '2026-12-01')] })
    give('Control 1', '0202-12-01')
    fireEvent.blur(field('Control 1'))
    expect([errors(), container.getValue().observations[0]?.voided]).toEqual([['Incomplete Date'], false])
    expect([field('Control 1').value, screen.queryAllByText('The date is not complete').length]).toEqual([
      '0202-12-01',
      1,
    ])
    give('Control 1', '0026-12-02')
    fireEvent.blur(field('Control 1'))
    expect([values(), errors()]).toEqual([{ '1-0': '2026-12-02' }, undefined])
    give('Control 1', '0202-12-01')
    give('Control 1', '')
    expect([values(), errors()]).toEqual([{ '1-0': undefined }, undefined])
  })

  it('stop the save also where a date was erased and only a part of it typed anew', () => {
    const { container, errors } = showForm([anObs(1, 'Date')], { observations: [saved('1-0', '2026-12-01')] })
    let badInput = true
    Object.defineProperty(field('Control 1').validity, 'badInput', { get: () => badInput })
    give('Control 1', '')
    badInput = false
    fireEvent.keyUp(field('Control 1'), { key: 'Backspace' })
    expect(errors()).toBeUndefined()
    badInput = true
    fireEvent.blur(field('Control 1'))
    expect([errors(), container.getValue().observations[0]?.voided]).toEqual([['Incomplete Date'], false])
  })

  it('keep half a date-time, and call it incomplete', () => {
    const { values, errors } = showForm([anObs(1, 'Datetime')])
    give('Time', '10:15')
    expect([values(), errors()]).toEqual([{ '1-0': '10:15' }, ['Incorrect Date Time']])
    expect(screen.getByText('Needs both a date and a time')).toBeTruthy()
    give('Date', '2026-12-26')
    expect([values(), errors()]).toEqual([{ '1-0': '2026-12-26 10:15' }, undefined])
    give('Date', '')
    give('Time', '')
    expect([values(), errors()]).toEqual([{}, undefined])
  })

  it('stop the save while only a part of a date-time is typed, and void nothing', () => {
    const observations = [saved('1-0', '2026-12-01 09:30')]
    const { container, errors, values } = showForm([anObs(1, 'Datetime')], { observations })
    give('Date', '0202-12-01')
    give('Time', '')
    expect([errors(), container.getValue().observations[0]?.voided]).toEqual([['Incorrect Date Time'], false])
    give('Date', '')
    expect([values(), errors()]).toEqual([{ '1-0': undefined }, undefined])
    Object.defineProperty(field('Time').validity, 'badInput', { value: true })
    fireEvent.blur(field('Time'))
    expect(errors()).toEqual(['Incorrect Date Time'])
  })

  it('take two digits of a year for this century, also before the time is typed', () => {
    const { values } = showForm([anObs(1, 'Datetime')])
    give('Date', '0026-12-02')
    fireEvent.blur(field('Date'))
    expect([values(), field('Date').value]).toEqual([{ '1-0': '2026-12-02' }, '2026-12-02'])
  })

  it.each([
    ['10:15', '', '10:15', ['Incorrect Date Time']],
    ['2026-12-26', '2026-12-26', '', ['Incorrect Date Time']],
    [new Date(2026, 11, 26, 10, 15).toISOString(), '2026-12-26', '10:15', undefined],
    [new Date(2026, 11, 26, 10, 15).getTime(), '2026-12-26', '10:15', undefined],
  ])('show a date-time that came back as %s, and keep it', (value, date, time, findings) => {
    const { values, errors } = showForm([anObs(1, 'Datetime')], { observations: [saved('1-0', value)] })
    expect([field('Date').value, field('Time').value, values(), errors()]).toEqual([
      date,
      time,
      { '1-0': value },
      findings,
    ])
  })

  it.each([
    [2, 10, '(2 - 10)'],
    [2, undefined, '(> 2)'],
    [0, 10, '(< 10)'],
    [0, 0, ''],
  ])('usual from %s to %s reads %s', (low, high, text) => {
    expect(getRange(low, high)).toBe(text)
  })
})
