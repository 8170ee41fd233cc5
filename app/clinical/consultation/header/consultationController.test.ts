import { expect, it } from 'vitest'
import { aConsultation } from '../testConsultation'

it('shortens a name of more than eighteen letters', async () => {
  const { board, header } = await aConsultation()
  await board('/consultation', class {})
  const names = ['Eighteen letters..', 'Nineteen letters, a', '', undefined]
  expect(names.map(name => header().getShorterName(name))).toEqual([names[0], 'Nineteen letter...', '', undefined])
})
