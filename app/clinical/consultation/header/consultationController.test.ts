import { expect, it, vi } from 'vitest'
import { aConsultation } from '../testConsultation'

it('shortens a name of more than eighteen letters', async () => {
  const { board, header } = await aConsultation()
  await board('/consultation', class {})
  const names = ['Eighteen letters..', 'Nineteen letters, a', '', undefined]
  expect(names.map(name => header().getShorterName(name))).toEqual([names[0], 'Nineteen letter...', '', undefined])
})

it('saves again for a person who has not waited for the board that follows a save', async () => {
  const { atServer, board, current, device, header, save } = await aConsultation()
  const note = async (value: string) => {
    await board('/consultation', class {})
    Object.assign(current().consultationNote, { value })
  }
  await note('First')
  await board('/treatment', class {})
  const goOn = device.server.faults.hold('GET *drugOrders*')
  const first = save()
  await vi.waitFor(() => expect(header().inputs.consultationContext.isBoardStale).toBe(true), 10_000)
  await note('Second')
  await save()
  expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Second'] }])
  goOn()
  await first
})
