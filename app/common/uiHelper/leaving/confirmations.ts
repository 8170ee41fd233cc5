import { useEffect } from 'react'
import type { PageEvents } from '../../page/pageEvents'
import { useServices } from '../../page/screen'
import type { Translation } from '../../page/translation'

/** A press that asks before it acts. */
export const zkConfirmClick =
  (action: () => unknown, message = '') =>
  (): void => {
    if (window.confirm(message || 'Are you sure?')) action()
  }

/** Most browsers ask in words of their own, but older web views ask only when they are given a text. */
export function askOnExit({ $zanvikTranslate }: { readonly $zanvikTranslate: Pick<Translation, 'translate'> }): void {
  window.onbeforeunload = () => $zanvikTranslate.translate('BROWSER_CLOSE_DIALOG_MESSAGE_KEY')
}

/** For screens that edit: once unsaved work may exist, closing or reloading the page asks first. */
export function useConfirmOnExit(): void {
  const { $zanvikTranslate, pageEvents } = useServices<{ $zanvikTranslate: Translation; pageEvents: PageEvents }>()
  useEffect(
    () => pageEvents.on('event:pageUnload', () => askOnExit({ $zanvikTranslate })),
    [$zanvikTranslate, pageEvents],
  )
}

export function stopAskingOnExit(): void {
  window.onbeforeunload = null
}
