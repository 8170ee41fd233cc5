/**
 * Lets one action run at a time on the whole page: while it runs, further presses are ignored.
 * The services `singleClick` and `singleSubmit` are one each.
 */
export class SingleAction {
  isBusy = false

  async run(action: () => unknown): Promise<void> {
    if (this.isBusy) return
    this.isBusy = true
    try {
      await action()
    } finally {
      this.isBusy = false
    }
  }
}
