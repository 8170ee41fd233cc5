/**
 * The least of dialogs, popovers, places and watching sizes, which the unit tests' DOM lacks. How they really behave is
 * tried in a browser.
 */
if (typeof HTMLDialogElement !== 'undefined') {
  HTMLDialogElement.prototype.showModal = function () {
    this.open = true
  }
  HTMLDialogElement.prototype.close = function () {
    this.open = false
  }
  HTMLElement.prototype.hidePopover = () => undefined
  globalThis.ResizeObserver = class {
    observe() {}
    unobserve() {}
    disconnect() {}
  }

  // A press on one button after another would be a double one, if both lay in the same place.
  const places = new WeakMap<EventTarget, number>()
  let last = 0
  const placeOf = (target: EventTarget): number => {
    if (!places.has(target)) last += 100
    const place = places.get(target) ?? last
    places.set(target, place)
    return place
  }
  window.addEventListener(
    'click',
    press => {
      if (press.target && !press.clientX) Object.defineProperty(press, 'clientX', { value: placeOf(press.target) })
    },
    { capture: true },
  )
}
