import { expect, it } from 'vitest'
import { holds, toValidId } from './text'

it('makes an identifier of a title', () => {
  expect(toValidId('Blood Pressure\t(sitting)\n')).toBe('Blood-Pressure-(sitting)-')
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
