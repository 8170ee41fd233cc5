// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { PageEvents } from './pageEvents'

// The second listener throws at both events, hence two reports. Ending the first subscription
// leaves the others in their order, so B reaches only the last. The stub takes the failures that
// `emit` passes to the global `reportError`.
it('delivers in order, past a listener that fails, and no more after unsubscribing', () => {
  const report = vi.fn()
  vi.stubGlobal('reportError', report)
  const events = new PageEvents()
  const heard: string[] = []
  const end = events.on('event:serverError', text => void heard.push(`first ${text}`))
  events.on('event:serverError', () => {
    throw new Error('broken listener')
  })
  events.on('event:serverError', text => void heard.push(`last ${text}`))
  events.emit('event:serverError', 'A')
  end()
  events.emit('event:serverError', 'B')
  expect(heard).toEqual(['first A', 'last A', 'last B'])
  expect(report).toHaveBeenCalledTimes(2)
})
