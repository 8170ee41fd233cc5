// @vitest-environment node
import { expect, it } from 'vitest'
import { format, holds, toValidId } from './text'

it('makes an identifier of a title', () => {
  expect(toValidId('Blood Pressure\t(sitting)\n')).toBe('Blood-Pressure-(sitting)-')
})

it('fills numbered places, each once, with the values as they are', () => {
  expect([format('{0} of {1}', 3, 5), format('{0}{0}', 1), format('{0}, {1}', '$&{1}', 'b')]).toEqual([
    '3 of 5',
    '1{0}',
    '$&b, {1}',
  ])
})

it.each([
  ['Paracétamol 500', 'PARACETAMOL ', true],
  ['Paracetamol 500', 'paracétamol', true],
  ['Jose\u0301', 'jos\u00e9', true],
  ['Йод', 'йод', true],
  ['हिमोग्लोबिन', 'हिमो', true],
  ['हिमोग्लोबिन', 'हमो', false],
  ['Urea', 'u rea', false],
])('in "%s" finds "%s": %s', (text, typed, isFound) => expect(holds(text, typed)).toBe(isFound))
