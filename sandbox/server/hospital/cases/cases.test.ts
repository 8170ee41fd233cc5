// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest'
import { otherHabits, standardHabits } from '../habits'
import { Hospital } from '../hospital'
import { addCases } from '.'

afterEach(() => void vi.useRealTimers())

it.each([
  ['the standard habits', standardHabits],
  ['the other habits', otherHabits],
])('the sample patients are built also when their past lies around midnight, with %s', (_, habits) => {
  // Charts start two hours back from a half minute. At second 59 that is 23:59:30 and at second 60
  // it is 00:00:30, so the seconds tried fall on both sides of midnight.
  for (const second of [-1, 0, 1, 2, 59, 60, 61]) {
    vi.useFakeTimers({ now: new Date(2026, 11, 30, 2, 0, second), toFake: ['Date'] })
    expect(() => addCases(new Hospital({ patients: 3, habits })), new Date().toString()).not.toThrow()
  }
})
