import { render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServicesContext } from '../../common/page/servicesContext'
import { Particulars } from './listViews'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 4, 12), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['a server further east', { birthDate: '2020-03-05T00:00:00.000+1400' }],
  ['this device', { birthdate: new Date(2020, 2, 5).toISOString() }],
])('a child is 5 until the birthday, by the birth date of %s', (_, born) => {
  const services = { $zanvikTranslate: { translate: String }, configurations: { genderMap: () => ({}) } }
  const { container } = render(
    <ServicesContext value={services}>
      <Particulars patient={{ uuid: 'child', ...born }} />
    </ServicesContext>,
  )
  expect(container.textContent).toBe('5 y')
})
