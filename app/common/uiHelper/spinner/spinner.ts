import { holdKeyboard } from '../../ui/keyboardHold'
import { pause } from '../../util/calls/pause'

/** What `show` gives and `hide` takes back. Only a handle of the overlay has a token. */
interface SpinnerHandle {
  readonly element: HTMLElement | readonly HTMLElement[]
  readonly token?: number
}

/** A page element, or a selector of it such as "#vitals". */
type SpinnerPlace = HTMLElement | string

const LOADER = 'dashboard-section-loader'
const FADE = 300

const find = (place: SpinnerPlace | undefined) =>
  typeof place === 'string' ? document.querySelector<HTMLElement>(place) : place
const loadersIn = (element: HTMLElement) => [...element.querySelectorAll<HTMLElement>(`.${LOADER}`)]

function newElement(className: string): HTMLElement {
  const element = document.createElement('div')
  element.className = className
  element.append(Object.assign(document.createElement('span'), { className: 'busy' }))
  return element
}

/** Shows that the page, or a section of it, is busy. */
export class Spinner {
  private readonly openTokens = new Set<number>()
  private lastToken = 0
  private overlay: HTMLElement | null = null
  private letKeysGo: (() => void) | undefined
  private fading: ReturnType<typeof setTimeout> | undefined
  private waitingFor = 0

  /** Whether anything is under way that was handed to `forPromise` or `forAjaxPromise`. */
  get isWaiting(): boolean {
    return this.waitingFor > 0
  }

  show(place?: SpinnerPlace): SpinnerHandle {
    return place === undefined ? this.showOverlay() : this.showLoader(find(place))
  }

  /** Harmless to repeat. */
  hide(handle: SpinnerHandle, place?: SpinnerPlace): void {
    if (handle.token === undefined) {
      find(place)?.querySelector('div')?.classList.remove('spinnable')
      for (const loader of [handle.element].flat()) loader.remove()
      return
    }
    this.openTokens.delete(handle.token)
    if (this.openTokens.size === 0) this.fadeOverlay()
  }

  /** Busy until the promise settles. The indicator is gone before the caller hears of it. */
  async forPromise<T>(promise: Promise<T>, place?: SpinnerPlace): Promise<T> {
    promise.catch(() => undefined) // It may fail before anybody listens; the caller gets the failure from here.
    this.waitingFor++
    // What the page is about to draw comes first: a section must stand before its loader can.
    await pause()
    this.waitingFor--
    return this.forAjaxPromise(promise, place)
  }

  /** The same at once, for a caller that goes on with the promise itself. */
  forAjaxPromise<P extends PromiseLike<unknown>>(promise: P, place?: SpinnerPlace): P {
    const handle = this.show(place)
    this.waitingFor++
    const end = () => {
      this.waitingFor--
      this.hide(handle, place)
    }
    promise.then(end, end)
    return promise
  }

  /** Shows nothing, for what has something to show meanwhile. A print waits for it all the same. */
  async unseen<T>(promise: Promise<T>): Promise<T> {
    this.waitingFor++
    try {
      return await promise
    } finally {
      this.waitingFor--
    }
  }

  private showLoader(element: HTMLElement | null | undefined): SpinnerHandle {
    if (!element) return { element: [] }
    const block = element.querySelector('div')
    if (block && loadersIn(element).length === 0) {
      block.classList.add('spinnable')
      block.append(newElement(LOADER))
    }
    return { element: loadersIn(element) }
  }

  private showOverlay(): SpinnerHandle {
    const token = ++this.lastToken
    this.openTokens.add(token)
    if (!this.overlay) {
      this.overlay = Object.assign(newElement(''), { id: 'overlay', hidden: true })
      document.body.prepend(this.overlay)
    }
    this.letKeysGo ??= holdKeyboard()
    clearTimeout(this.fading)
    if (this.overlay.hidden) {
      this.overlay.hidden = false
      this.overlay.getBoundingClientRect() // Only what is laid out can come into view by and by.
    }
    this.overlay.className = 'shown'
    return { element: this.overlay, token }
  }

  private fadeOverlay(): void {
    const { overlay } = this
    if (!overlay) return
    this.letKeysGo?.()
    this.letKeysGo = undefined
    clearTimeout(this.fading)
    overlay.className = ''
    this.fading = setTimeout(() => {
      overlay.hidden = true
    }, FADE)
  }
}
