import type { Transition, UIRouter } from '@uirouter/core'
import { onMoveGivenUp } from '../../page/routing/givenUpMoves'
import { BEFORE_LOADING } from '../../page/screen'
import type { Spinner } from './spinner'

/** Shows the overlay during every state change, however it ends. */
export class StateChangeSpinner {
  constructor(
    private readonly services: { readonly router: UIRouter; readonly spinner: Pick<Spinner, 'show' | 'hide'> },
  ) {}

  /** Once per page. */
  activate(): void {
    const { router, spinner } = this.services
    let hideLatest = () => {}
    const cover = (change: Transition) => {
      const handle = spinner.show()
      const hide = () => spinner.hide(handle)
      change.promise.then(hide, hide)
      hideLatest = hide
    }
    router.transitionService.onStart({}, cover, BEFORE_LOADING)
    onMoveGivenUp(router, () => hideLatest())
  }
}

/** Writes every state change to the browser's console. */
export const debugStateChanges = ({ trace }: UIRouter): void => trace.enable('TRANSITION', 'VIEWCONFIG')
