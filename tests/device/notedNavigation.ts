import { vi } from 'vitest'
import type { Navigation } from '../../app/common/page/routing/navigation'

/**
 * Stands where the browser's address bar would: a test says where the page is, and reads where it was sent. A test of
 * states and addresses registers `RouterNavigation` instead.
 */
export class NotedNavigation implements Navigation {
  current = ''
  parameters: Readonly<Record<string, unknown>> = {}
  /** The names of states and the addresses of pages, in order. */
  readonly moves: string[] = []
  readonly go = vi.fn<Navigation['go']>(async state => void this.moves.push(state))
  readonly openPage = vi.fn<Navigation['openPage']>(address => void this.moves.push(address))
  readonly follow = vi.fn<Navigation['follow']>(address => void this.moves.push(address))
  readonly reloadPage = vi.fn<Navigation['reloadPage']>()
}
