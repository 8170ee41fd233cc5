/*
 * Draws the extensions of one extension point as links and decides what a press on one does. The
 * controller takes the list from the app descriptor when it is created, and fills each address
 * from the context model. A press goes first to the template's hook, which may stop it, and
 * otherwise on to the navigation.
 */
import type { MouseEvent } from 'react'
import type { Navigation } from '../../page/routing/navigation'
import { widget } from '../../page/screen'
import { Icon } from '../../ui/Icon'
import type { AppService } from '../appService'
import type { Extension } from '../extension'
import { formatUrl } from '../formatUrl'

type Values = Readonly<Record<string, unknown>>

/** A press on an extension, before the page goes where it leads. */
export interface ExtensionClick {
  readonly src: Extension
  readonly target: string
  readonly params: Values
  /**
   * Works only while the hook runs: the click looks at the result as soon as the hook returns, so
   * a call after an await comes too late.
   */
  preventDefault(): void
}

interface Inputs {
  readonly extnPointId: string
  /** Any text shows the labels beside the icons. */
  readonly showLabel?: string
  /** Markup may name what is no function. */
  readonly onExtensionClick?: unknown
  /** Fills the places in the extensions' addresses. */
  readonly contextModel?: Values
}

interface Services {
  readonly appService: Pick<AppService, 'getAppDescriptor'>
  readonly navigation: Pick<Navigation, 'follow'>
}

class AppExtensionListController {
  readonly extensions: readonly Extension[]
  private readonly params: Values

  constructor(
    private readonly services: Services,
    readonly inputs: Inputs,
  ) {
    // Before there is an app descriptor the list is empty, and it stays so for this controller, as
    // it is read only here.
    this.extensions = services.appService.getAppDescriptor()?.getExtensions(inputs.extnPointId) ?? []
    this.params = inputs.contextModel ?? {}
  }

  target({ url = '' }: Extension): string {
    // A place without a value is filled with the word null: "/patient/{{uuid}}/chart" without a
    // uuid becomes "/patient/null/chart".
    return formatUrl(url, this.params)
  }

  click(src: Extension): void {
    const target = this.target(src)
    let isPrevented = false
    const { onExtensionClick: hook } = this.inputs
    const preventDefault = () => {
      isPrevented = true
    }
    const click: ExtensionClick = { src, target, params: this.params, preventDefault }
    if (typeof hook === 'function') hook(click)
    if (!isPrevented) this.services.navigation.follow(`#${target}`)
  }
}

/** The extensions of one point as a list of links, for the implementation's templates. */
export const AppExtensionList = widget(
  AppExtensionListController,
  ({ controller }: { controller: AppExtensionListController }) => {
    const open = (event: MouseEvent, extension: Extension) => {
      // Keeps the browser from following the href itself, which has no "#" and would bypass both
      // the hook and the navigation.
      event.preventDefault()
      controller.click(extension)
    }
    return (
      <ul>
        {controller.extensions.map((extension, index) => (
          <li key={extension.id ?? index}>
            <a href={controller.target(extension)} title={extension.label} onClick={event => open(event, extension)}>
              {extension.icon && <Icon name={extension.icon} />} {controller.inputs.showLabel && extension.label}
            </a>
          </li>
        ))}
      </ul>
    )
  },
)
