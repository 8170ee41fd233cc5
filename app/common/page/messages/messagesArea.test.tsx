/*
 * Mounts the real message area on a real messaging service and event bus, with only the
 * translations and the clock replaced. The tests speak to the service inside `act`, so that React
 * has redrawn before the list items are read back as text. Fake timers are installed before each
 * service is made, and so hold for every timeout that a message starts.
 */
import { act, cleanup, fireEvent, screen as page, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PageEvents } from '../pageEvents'
import { ServicesContext } from '../screen'
import { MessagingService } from './messages'
import { MessagesArea } from './messagesArea'

/**
 * Shared by all tests: the service of each one adds its listener here and none is removed. Only
 * the newest service is drawn, so the older ones hearing an event too changes nothing on screen.
 */
const pageEvents = new PageEvents()
const texts: Record<string, string> = { SAVED: 'Saved', DUPLICATE: 'This diagnosis is there twice' }
const $zanvikTranslate = { translate: (key: string) => texts[key] ?? key }
let messagingService: MessagingService

beforeEach(() => {
  vi.useFakeTimers()
  messagingService = new MessagingService({ pageEvents })
  render(<MessagesArea />, {
    wrapper: ({ children }) => (
      <ServicesContext value={{ messagingService, $zanvikTranslate }}>{children}</ServicesContext>
    ),
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const lines = () => page.queryAllByRole('listitem').map(line => line.textContent)

it('shows messages translated, each once, and takes the passing ones away together', () => {
  act(() => {
    messagingService.showMessage('info', 'SAVED')
    messagingService.showMessage('info', 'Printed')
    // Showing the same text again moves it behind "Printed" instead of adding a third line.
    messagingService.showMessage('info', 'SAVED')
  })
  expect(lines()).toEqual(['Printed', 'Saved'])
  // An info stays for 4000 ms: at 3999 both lines still stand, and one more millisecond takes them
  // together.
  act(() => vi.advanceTimersByTime(3999))
  expect(lines()).toHaveLength(2)
  act(() => vi.advanceTimersByTime(1))
  expect(lines()).toEqual([])
})

it('shows each passing message long enough to be read, also soon after another', () => {
  act(() => messagingService.showMessage('info', 'Printed'))
  act(() => vi.advanceTimersByTime(3900))
  act(() => messagingService.showMessage('info', 'SAVED'))
  // The second message restarts the one timeout of its level at 3900, so it ends at 7900. At 7800
  // both are still there, though "Printed" alone would have gone at 4000.
  act(() => vi.advanceTimersByTime(3900))
  expect(lines()).toEqual(['Printed', 'Saved'])
})

it('says why something was not done in the place of an earlier success', () => {
  act(() => {
    messagingService.showMessage('info', 'SAVED')
    messagingService.refuse('DUPLICATE')
  })
  expect(lines()).toEqual(['This diagnosis is there twice'])
})

it('keeps errors until they are dismissed, and copies them as they are read', () => {
  const writeText = vi.fn(async () => undefined)
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  act(() => {
    messagingService.showMessage('error', "{{'DUPLICATE' | translate }}")
    pageEvents.emit('event:serverError', 'Drug is retired')
    // Far beyond the 4000 and 8000 ms of the passing levels; errors start no timeout.
    vi.advanceTimersByTime(60_000)
  })
  expect(lines()).toEqual(['This diagnosis is there twice', 'Drug is retired'])
  expect(messagingService.messages.error.map(message => message.isServerError)).toEqual([false, true])

  fireEvent.click(page.getByText('MESSAGE_DIALOG_OPTION_COPY'))
  expect(writeText).toHaveBeenCalledWith('This diagnosis is there twice\nDrug is retired')
  fireEvent.click(page.getByText('MESSAGE_DIALOG_OPTION_OKAY'))
  expect(lines()).toEqual([])
})
