import { useEffect } from 'react'
import type { PageEvents } from '../page/pageEvents'
import { useServices } from '../page/screen'

/** A press that asks before it acts. */
export const confirmClick =
  (action: () => unknown, message = '') =>
  (): void => {
    if (window.confirm(message || 'Are you sure?')) action()
  }

/** The browser asks in words of its own. */
const ask = (event: Event) => event.preventDefault()

/** For screens that edit: once unsaved work may exist, closing or reloading the page asks first. */
export function useConfirmOnExit(): void {
  const { pageEvents } = useServices<{ pageEvents: PageEvents }>()
  useEffect(() => pageEvents.on('event:pageUnload', () => window.addEventListener('beforeunload', ask)), [pageEvents])
}

export const stopAskingOnExit = (): void => window.removeEventListener('beforeunload', ask)
