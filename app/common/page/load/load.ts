import type { LoadState } from '../../ui/LoadNote'
import { latestOnly } from '../../util/calls/latestOnly'
import { known, NotOnDevice } from '../../util/calls/notOnDevice'
import { SettingFault } from '../configFaults'
import { failureStatus, HttpFailure, NO_ANSWER } from '../http/http'
import { model } from '../model'

/** None of these is a fault of the program, and each has been told of where there is anything to tell. */
export const isAccountedFor = (failure: unknown): boolean =>
  [HttpFailure, NotOnDevice, SettingFault].some(kind => failure instanceof kind)

/** How a load ends that has failed for this reason. */
export function stateAfter(failure: unknown): 'failed' | 'needsServer' | 'notOnDevice' {
  if (failure instanceof NotOnDevice) return 'notOnDevice'
  return failureStatus(failure) === NO_ANSWER ? 'needsServer' : 'failed'
}

const isNothing = (value: unknown) => value === null || value === undefined || (Array.isArray(value) && !value.length)

/** Something that a screen asks for, and what has become of it. `Loaded` draws it. */
export class Load<T> {
  state: LoadState = 'loading'
  /** The answer, while the state is "shown" or "empty". */
  value: T | undefined = undefined
  private readonly askLatest: () => Promise<void>

  /** @param isEmpty Whether a real answer has nothing to show; by default, no value or an empty list. */
  constructor(ask: () => Promise<T>, isEmpty: (value: T) => boolean = isNothing) {
    this.askLatest = latestOnly(
      async () => known(await ask()),
      value => this.settle(isEmpty(value) ? 'empty' : 'shown', value),
    )
    model(this, { askLatest: false })
  }

  /**
   * Asks, or asks again; the answer to an earlier call is dropped. Fails only for a fault of the program, which belongs
   * in the error log as well.
   */
  run(): Promise<void> {
    this.settle('loading')
    return this.refresh()
  }

  /** Asks again, and what is shown stays until that has ended. */
  async refresh(): Promise<void> {
    try {
      await this.askLatest()
    } catch (failure) {
      this.settle(stateAfter(failure))
      if (!isAccountedFor(failure)) throw failure
    }
  }

  private settle(state: LoadState, value?: T): void {
    this.state = state
    this.value = value
  }
}
