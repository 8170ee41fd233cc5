/*
 * Checks the shortening of names and what happens when a person moves on between a save and the
 * board that follows it. To stretch that moment, the later tests hold server requests back and
 * wait until isBoardStale is true: the save is then stored, but its new board has not arrived.
 */
import { expect, it, vi } from 'vitest'
import { aConsultation } from '../testConsultation'

it('shortens a name of more than eighteen letters', async () => {
  const { board, header } = await aConsultation()
  await board('/consultation', class {})
  // The second name has nineteen characters: fifteen are kept and three dots added, which makes
  // eighteen again. The first fits exactly and stays whole.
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
  // This move takes the place of the held reopening of the treatment board, and the second note is
  // written on the board it leads to.
  await note('Second')
  await save()
  expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Second'] }])
  goOn()
  await first
})

it('opens the board that follows a save also for a person who goes back meanwhile, and returns at once', async () => {
  const { board, current, device, header, page, save } = await aConsultation()
  const { globals, urlService } = page.router
  urlService.listen()
  await board('/orders', class {})
  await board('/treatment', class {})
  const goOn = ['GET *drugOrders*', 'GET *concept*'].map(request => device.server.faults.hold(request))
  const saving = save()
  await vi.waitFor(() => expect(header().inputs.consultationContext.isBoardStale).toBe(true), 10_000)
  window.history.back()
  // The move back must be under way before the person goes forward, or there would be nothing to
  // return from.
  await vi.waitFor(() => expect(globals.transition?.to().name).toMatch(/orders$/))
  window.history.forward()
  await saving
  // Long before what is on its way fails for want of an answer.
  await vi.waitFor(() => expect(globals.transition?.to().name).toMatch(/treatment/), 5000)
  for (const release of goOn) release()
  await vi.waitFor(() => expect(header().inputs.consultationContext.isBoardStale).toBe(false), 10_000)
  // The board on show must work on the very consultation that the holder has, not on the one from
  // before the save.
  expect(globals.successfulTransitions.peekTail()?.injector().get('consultation')).toBe(current())
  expect(page.navigation.current).toMatch(/treatment/)
})
