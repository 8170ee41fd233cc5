import { expect, it } from 'vitest'
import { format, toValidId } from './text'

it('fills numbered places, each once, with the values as they are', () => {
  expect([format('{0} of {1}', 3, 5), format('{0}{0}', 1), format('{0}, {1}', '$&{1}', 'b')]).toEqual([
    '3 of 5',
    '1{0}',
    '$&b, {1}',
  ])
})

it('makes an identifier of a title', () => {
  expect(toValidId('Blood Pressure\t(sitting)\n')).toBe('Blood-Pressure-(sitting)-')
})
