// @vitest-environment node
import { expect, it } from 'vitest'
import { MergeService } from './mergeService'

// A row gives a title, the base, the override and the expected record. `toStrictEqual` tells a
// member that holds undefined from one that is absent, so the row with `d: undefined` proves that
// the member is gone and not merely empty.
it.each([
  ['amends records and removes by null', { a: 1, b: { c: 2, d: 3 } }, { b: { c: null } }, { a: 1, b: { d: 3 } }],
  ['amends lists by position', { l: [1, 2, 3] }, { l: [9] }, { l: [9, 2, 3] }],
  ['puts a list in the place of a record', { l: { x: 1 } }, { l: [5] }, { l: [5] }],
  [
    'keeps what is merely empty',
    { a: false, b: 0, c: '', d: {}, e: [] },
    null,
    { a: false, b: 0, c: '', d: {}, e: [] },
  ],
  ['drops what has no value, at any depth', { a: { b: null, c: Number.NaN }, d: undefined }, undefined, { a: {} }],
  ['makes a record of nothing', null, null, {}],
])('%s', (_, base, custom, merged) => {
  expect(new MergeService().merge(base, custom)).toStrictEqual(merged)
})

it('shares nothing with what it was given, and leaves the prototype of all objects alone', () => {
  const base = { section: { fields: ['a'] } }
  // `JSON.parse` makes `__proto__` an own member, which `Object.entries` lists. In an object
  // literal it would set the prototype instead, and the merge would never meet the name.
  const merged = new MergeService().merge<typeof base>(
    base,
    JSON.parse('{"__proto__":{"isAdmin":true},"constructor":{"prototype":{"isAdmin":true}}}'),
  )
  merged.section.fields.push('b')
  expect(base.section.fields).toEqual(['a'])
  expect(({} as { isAdmin?: boolean }).isAdmin).toBeUndefined()
  expect(Object.getPrototypeOf(merged)).toBe(Object.prototype)
})
