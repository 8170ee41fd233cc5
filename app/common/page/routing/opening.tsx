import { RejectType, type StateDeclaration, type Transition, type UIRouter } from '@uirouter/core'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from '../../ui/Button'
import { Notice } from '../../ui/Notice'
import { model } from '../model'
import { widget } from '../screen'
import { useTranslate } from '../translation'
import type { Navigation } from './navigation'

interface Services {
  readonly navigation: Navigation
  readonly router: UIRouter
}

/** Waits for the page's first screen. When that cannot be opened it offers another try. */
export class OpeningController {
  private failed: StateDeclaration | null = null

  constructor(
    private readonly services: Services,
    /** Drawn below the other try. */
    readonly inputs: { readonly children?: ReactNode } = {},
  ) {
    model(this, { services: false, inputs: false })
  }

  start() {
    const { globals, transitionService } = this.services.router
    const note = (change: Transition) => {
      if (change.error().type === RejectType.ERROR) this.failed = change.to()
    }
    // A refused connection ends the first move before the page is drawn.
    const first: Transition | undefined = globals.transitionHistory.peekTail()
    if (first?.success === false) note(first)
    return transitionService.onError({}, note)
  }

  get hasFailed(): boolean {
    return this.failed !== null
  }

  /** A state can name in its data, as `retryAt`, the page that brings what it lacks. */
  retry(): void {
    const { navigation } = this.services
    const address = this.failed?.data?.retryAt
    if (address) navigation.openPage(address)
    else navigation.reloadPage()
  }
}

export const Opening = widget(
  OpeningController,
  observer(({ controller }: { controller: OpeningController }) => {
    const translate = useTranslate()
    if (!controller.hasFailed) return null
    return (
      <main className="alone">
        <Notice kind="bad" role="alert">
          {translate('PAGE_NOT_OPENED_KEY')}
        </Notice>
        <Button kind="main" onClick={() => controller.retry()}>
          {translate('TRY_AGAIN_KEY')}
        </Button>
        {controller.inputs.children}
      </main>
    )
  }),
)
