// @vitest-environment node
import { expect, it } from 'vitest'
import { stepped } from './stepping'

const fever = { lowNormal: 36, hiNormal: 42 }

it.each([
  ['', 1, {}, 1],
  [undefined, -1, {}, -1],
  ['12.7', 1, {}, 13],
  ['', -1, { lowNormal: -5 }, -5],
  ['', 1, fever, 36],
  ['', -1, fever, undefined],
  [42, 1, fever, undefined],
  [36, -1, fever, undefined],
  [0, -1, { lowNormal: 0 }, undefined],
] as const)('from %j a step of %i within %j gives %j', (value, step, range, next) => {
  expect(stepped(value, step, range)).toBe(next)
})
