import type { UIRouter } from '@uirouter/core'

export interface GuardVerdict {
  readonly allow: boolean
  /** A text, or the key of one. */
  readonly errorMessage?: string
}

/** Asked before a save or before the person goes elsewhere. */
type GuardCallback = () => { readonly allow: unknown; readonly errorMessage?: string | null }

/** The router shows the new state's views at the same step with priority 0, and their editors register then. */
const BEFORE_VIEWS = { priority: 1000 }

/** Editors on the screen say here whether the person may go on. */
export class ContextChangeHandler {
  private callbacks: GuardCallback[] = []

  constructor(services: { readonly router: UIRouter }) {
    services.router.transitionService.onSuccess({}, () => this.reset(), BEFORE_VIEWS)
  }

  add(callback: GuardCallback): void {
    this.callbacks.push(callback)
  }

  reset(): void {
    this.callbacks = []
  }

  /** Every callback runs, also after a refusal, because each marks what is wrong. */
  execute(): GuardVerdict {
    const answers = this.callbacks.map(callback => callback())
    const allow = answers.every(answer => answer.allow)
    const errorMessage = answers.find(answer => answer.errorMessage)?.errorMessage
    return errorMessage ? { allow, errorMessage } : { allow }
  }
}
