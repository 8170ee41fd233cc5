const PAUSE = 200

/** Lets a search wait until no key has come for a moment: a word costs one request, not one for each letter. */
export class TypingPause {
  private timer: ReturnType<typeof setTimeout> | undefined

  /** Never ends when another key comes first, or it is cancelled. */
  wait(): Promise<void> {
    this.cancel()
    return new Promise(resolve => {
      this.timer = setTimeout(resolve, PAUSE)
    })
  }

  cancel(): void {
    clearTimeout(this.timer)
  }
}
