/** Keys that change no field and press nothing. */
const HARMLESS = /^(Tab|Escape|Shift|Control|Alt|AltGraph|Meta|F\d+)$/

function isHarmless({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): boolean {
  // What shortcuts do to the page comes as a click or an input. The others are the browser's, such as "reload".
  return HARMLESS.test(key) || altKey || ctrlKey || metaKey
}

/**
 * While the page is covered the mouse reaches nothing. Neither must keys and screen readers: what they enter into a form
 * that is being saved would be lost. The focus stays where it is, or a tablet would close its keyboard with every save.
 * A dialog lies above the cover, and goes on.
 */
export function holdKeyboard(isCovered: () => boolean): void {
  /** What a field held before a text that can't be stopped: on-screen keyboards compose their words in the field. */
  let before: { readonly field: unknown; readonly value: string } | undefined

  const hold = (event: Event) => {
    const { target, type } = event
    if (!isCovered() || (target instanceof Element && target.closest('dialog'))) return
    event.stopImmediatePropagation()
    if (event instanceof KeyboardEvent && isHarmless(event)) return
    event.preventDefault()
    if (type === 'beforeinput') before = { field: target, value: (target as HTMLInputElement).value }
  }
  const takeBack = (event: Event) => {
    if (!isCovered() || event.target !== before?.field) return
    event.stopImmediatePropagation()
    Object.assign(event.target as HTMLInputElement, { value: before?.value })
  }
  for (const type of ['keydown', 'beforeinput', 'click']) window.addEventListener(type, hold, { capture: true })
  window.addEventListener('input', takeBack, { capture: true })
}
