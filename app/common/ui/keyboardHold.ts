/** Keys that change no field and press nothing. */
const HARMLESS = /^(Tab|Escape|Shift|Control|Alt|AltGraph|Meta|F\d+)$/
/** What lies above a cover, and goes on. */
const ABOVE = 'dialog, .overlay'

function isHarmless({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): boolean {
  // What shortcuts do to the page comes as a click or an input. The others are the browser's, such as "reload".
  return HARMLESS.test(key) || altKey || ctrlKey || metaKey
}

/**
 * For a page that is covered, where the mouse reaches nothing. Neither must keys and screen readers: what they enter
 * into a form that is being saved would be lost. The focus stays where it is, or a tablet would close its keyboard with
 * every save. Answers what ends the hold.
 */
export function holdKeyboard(): () => void {
  /** What a field held before a text that can't be stopped: on-screen keyboards compose their words in the field. */
  let before: { readonly field: unknown; readonly value: string } | undefined

  const hold = (event: Event) => {
    const { target, type } = event
    if (target instanceof Element && target.closest(ABOVE)) return
    event.stopImmediatePropagation()
    if (event instanceof KeyboardEvent && isHarmless(event)) return
    event.preventDefault()
    if (type === 'beforeinput') before = { field: target, value: (target as HTMLInputElement).value }
  }
  const takeBack = (event: Event) => {
    if (event.target !== before?.field) return
    event.stopImmediatePropagation()
    Object.assign(event.target as HTMLInputElement, { value: before?.value })
  }
  const end = new AbortController()
  const settings = { capture: true, signal: end.signal }
  for (const type of ['keydown', 'beforeinput', 'click']) window.addEventListener(type, hold, settings)
  window.addEventListener('input', takeBack, settings)
  return () => end.abort()
}
