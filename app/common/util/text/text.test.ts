import { expect, it } from 'vitest'
import { toValidId } from './text'

it('makes an identifier of a title', () => {
  expect(toValidId('Blood Pressure\t(sitting)\n')).toBe('Blood-Pressure-(sitting)-')
})
