import { type RefObject, useEffect } from 'react'
import type { PageEvents } from '../../page/pageEvents'
import { useServices } from '../../page/screen'
import { ios } from '../../util/platform'

/** Puts the focus on an element each time the condition comes true. */
export function useFocusOn(element: RefObject<HTMLElement | null>, condition: unknown): void {
  const wanted = Boolean(condition)
  useEffect(() => {
    if (!wanted || ios()) return
    const timer = setTimeout(() => element.current?.focus())
    return () => clearTimeout(timer)
  }, [element, wanted])
}

/** An input takes the focus itself; a group of answer buttons leaves it on the last one. */
function focusFirstError(): void {
  const marked =
    document.querySelector<HTMLElement>('.illegalValue') ??
    // Data-defined forms mark their fields in a way of their own.
    document.querySelector<HTMLElement>('[aria-invalid="true"], .choices.form-builder-error')
  for (const button of marked?.querySelectorAll('button') ?? []) button.focus()
  marked?.focus()
}

/** Brings the person to the first field that stopped a save. */
export function useFocusOnInputErrors(): void {
  const { pageEvents } = useServices<{ pageEvents: PageEvents }>()
  useEffect(() => pageEvents.on('event:errorsOnForm', () => setTimeout(focusFirstError, 10)), [pageEvents])
}
