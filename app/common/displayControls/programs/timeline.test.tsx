import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { Enrolment } from '../../domain/programs/enrolment'
import { Timeline } from './Timeline'

afterEach(cleanup)

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

it('shows the whole date of every state, also of one that began today', () => {
  const states = [90, 30, 0].map(days => ({
    uuid: `${days}`,
    state: { concept: { display: 'Phase' } },
    startDate: daysAgo(days),
  }))
  const { container } = render(<Timeline program={{ states } as unknown as Enrolment} />)
  const width = Number(container.querySelector('svg')?.getAttribute('viewBox')?.split(' ')[2])
  const places = [...container.querySelectorAll('svg > g')].map(group => {
    const x = Number(group.getAttribute('transform')?.match(/[\d.]+/)?.[0])
    return { x, date: x + Number(group.lastElementChild?.getAttribute('x')) }
  })
  expect(places.slice(0, 2).every(({ x, date }) => x === date)).toBe(true)
  expect(Number(places[2]?.date) + 70).toBeLessThanOrEqual(width)
  expect(places[2]?.x).toBeGreaterThan(width - 20)
})
