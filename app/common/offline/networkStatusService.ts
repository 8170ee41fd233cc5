import { createAtom } from 'mobx'

/** Whether the device reports a network connection. Read while drawing, the answer stays live. */
export class NetworkStatusService {
  private readonly status = createAtom(
    'network status',
    () => this.listen('addEventListener'),
    () => this.listen('removeEventListener'),
  )

  isOnline(): boolean {
    this.status.reportObserved()
    return navigator.onLine
  }

  private listen(change: 'addEventListener' | 'removeEventListener'): void {
    window[change]('online', this.changed)
    window[change]('offline', this.changed)
  }

  private readonly changed = () => this.status.reportChanged()
}
