import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { drawMarkup } from '../page/markup/drawing'
import { Markup } from '../page/markup/markup'
import { ServicesContext } from '../page/servicesContext'
import { FallbackSrc } from './FallbackSrc'
import { PatientSummary } from './PatientSummary'
import { patientFilters } from './patientFilters'
import { StopEventPropagation } from './StopEventPropagation'

const services = {
  $zanvikTranslate: { translate: (key: string) => key.split('_')[1]?.toLowerCase() ?? key },
  configurations: { genderMap: () => ({ F: 'Female' }) },
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 5, 12), toFake: ['Date'] }))
afterEach(() => {
  vi.useRealTimers()
  cleanup()
})

it.each([
  ['gender', 'f', 'Female'],
  ['gender', null, 'Unknown'],
  ['age', { years: 2, months: 3, days: 0 }, '2 y'],
  ['age', { years: 0, months: 3, days: 9 }, '3 m'],
  ['age', { years: 0, months: 0, days: 0 }, '0 d'],
  ['age', 33, '33 y'],
  ['age', 0, '0 y'],
  ['age', undefined, ''],
  ['dateToAge', '1992-03-20', '33 y'],
  ["dateToAge: '1992-06-01'", '1992-03-20', '2 m'],
  ['dateToAge', null, ''],
  ['birthDateToAgeText', '1992-03-20', '33 years 11 months 16 days '],
  ['birthDateToAgeText', '2025-03-01', '1 years 4 days '],
  ['birthDateToAgeText', '2026-03-05', '0 days '],
  ['birthDateToAgeText', undefined, ''],
])('a layout shows through %s the value %j as "%s"', (filter, value, shown) => {
  const markup = new Markup({ http: { get: vi.fn() } })
  markup.registerFilters(patientFilters(services))
  expect(render(drawMarkup(markup, `<p>{{ value | ${filter} }}</p>`, { value })).container.textContent).toBe(shown)
})

it('other languages than English have a word of their own for one day', () => {
  document.documentElement.lang = 'fr'
  onTestFinished(() => document.documentElement.setAttribute('lang', 'en'))
  // The words for several are the page's.
  expect(patientFilters(services).birthDateToAgeText('2025-01-04')).toBe('1 an 2 months 1 jour ')
})

it("a photo gives way to the blank one when it can't be loaded, and never stands for the next patient's", () => {
  const photo = (src?: string) => <FallbackSrc src={src} fallbackSrc="blank.png" alt="Photo" />
  const shown = () => screen.getByRole('img').getAttribute('src')
  const { rerender } = render(photo())
  expect(shown()).toBe('blank.png')
  rerender(photo('meena.jpg'))
  expect(shown()).toBe('meena.jpg')
  fireEvent.error(screen.getByRole('img'))
  expect(shown()).toBe('blank.png')
  rerender(photo('samir.jpg'))
  expect(shown()).toBe('samir.jpg')
  // The browser goes on showing an element's last picture while the next one is on its way.
  const samir = screen.getByRole('img')
  rerender(photo('rita.jpg'))
  expect([shown(), screen.getByRole('img') === samir]).toEqual(['rita.jpg', false])
})

it('a click on a report does not reach the row that it stands in', () => {
  const openRow = vi.fn()
  render(
    <button type="button" onClick={openRow}>
      <span>Haemoglobin</span>
      <StopEventPropagation event="click">Report</StopEventPropagation>
    </button>,
  )
  for (const text of ['Report', 'Haemoglobin']) fireEvent.click(screen.getByText(text))
  expect(openRow).toHaveBeenCalledOnce()
})

it.each([
  [{ name: 'Meena Kumari', identifier: 'ZAN1', gender: 'F', age: 0 }, 'Meena Kumari (ZAN1, Female, 0 Years)'],
  [{ name: 'Meena Kumari' }, 'Meena Kumari (Unknown)'],
])('the summary of %j reads "%s", and its host hears of a click on the picture', (patient, text) => {
  const onImageClickHandler = vi.fn()
  const summaryWith = (handler?: () => void) => (
    <ServicesContext value={services}>
      <PatientSummary patient={patient} onImageClickHandler={handler} />
    </ServicesContext>
  )
  const { container, rerender } = render(summaryWith())
  expect([container.textContent.trim(), screen.queryByRole('button')]).toEqual([text, null])
  rerender(summaryWith(onImageClickHandler))
  fireEvent.click(screen.getByRole('button', { name: 'Meena Kumari' }))
  expect(onImageClickHandler).toHaveBeenCalledOnce()
})
