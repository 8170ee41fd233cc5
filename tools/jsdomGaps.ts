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

  // All lies in one place. Without something typed in between, presses on two buttons would be the double press on one.
  let pressed: EventTarget | null = null
  window.addEventListener(
    'click',
    ({ clientX, detail, target }) => {
      if (detail > 0 && !clientX && target !== pressed) window.dispatchEvent(new Event('input'))
      pressed = target
    },
    { capture: true },
  )
}
