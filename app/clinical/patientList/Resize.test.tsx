import { act, render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Resize } from './Resize'

it('goes on with a long list whose end has come in sight while the page was busy', () => {
  const tellers: ((seen: readonly { isIntersecting: boolean }[]) => void)[] = []
  class Observer {
    observe = vi.fn()
    disconnect = vi.fn()
    constructor(tell: (typeof tellers)[number]) {
      tellers.push(tell)
    }
  }
  vi.stubGlobal('IntersectionObserver', Observer)
  const rows = Array.from({ length: 500 }, (_, number) => number)
  const { container } = render(<Resize rows={rows}>{visible => visible.length}</Resize>)
  const drawn = () => Number(container.textContent)
  const first = drawn()
  act(() => tellers.at(-1)?.([{ isIntersecting: true }, { isIntersecting: false }]))
  expect(drawn()).toBe(first)
  act(() => tellers.at(-1)?.([{ isIntersecting: false }, { isIntersecting: true }]))
  expect(drawn()).toBeGreaterThan(first)
  vi.unstubAllGlobals()
})
