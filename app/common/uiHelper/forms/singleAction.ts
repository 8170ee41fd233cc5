/**
 * Lets one action run at a time on the whole page: while it runs, further presses are ignored.
 * The services `singleClick` and `singleSubmit` are one each.
 */
export class SingleAction {
  private busy = false

  async run(action: () => unknown): Promise<void> {
    if (this.busy) return
    this.busy = true
    try {
      await action()
    } finally {
      this.busy = false
    }
  }
}
