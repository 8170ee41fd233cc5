import type { StateObject, UIRouter } from '@uirouter/core'
import { observer } from 'mobx-react-lite'
import { toElements } from '../../page/markup/markupElements'
import { model } from '../../page/model'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { FallbackSrc } from '../../patient/FallbackSrc'
import { Button, LinkButton } from '../../ui/Button'
import { classNames } from '../../ui/classNames'
import { Icon } from '../../ui/Icon'
import type { BackLink, BacklinkService } from './backlinkService'
import { stopAskingOnExit } from './confirmations'

interface Services {
  readonly backlinkService: BacklinkService
  readonly router: UIRouter
}

interface Inputs {
  /** Called before a link is followed. */
  readonly closeAllDialogs?: () => void
}

class BackLinksController {
  /** Name of the open state. */
  current = ''

  constructor(
    private readonly services: Services,
    readonly inputs: Inputs,
  ) {
    model(this, { services: false, inputs: false })
  }

  start() {
    const { router } = this.services
    this.take(router.globals.$current)
    const unbind = router.transitionService.onSuccess({}, change => this.take(change.$to()))
    return () => {
      unbind()
      stopAskingOnExit()
    }
  }

  get links(): readonly BackLink[] {
    return this.services.backlinkService.getAllUrls()
  }

  address(state: string): string {
    return this.services.router.stateService.href(state) ?? ''
  }

  /** A state without links of its own keeps those that are shown. */
  private take({ name, data }: StateObject): void {
    this.current = name
    if (data?.backLinks) this.services.backlinkService.setUrls(data.backLinks)
  }
}

const Links = observer(({ link, controller }: { link: BackLink; controller: BackLinksController }) => {
  const translate = useTranslate()
  const { action, url, state, text, label = '', image, icon, title, accessKey, id } = link
  const closeDialogs = () => controller.inputs.closeAllDialogs?.()
  const run = () => {
    closeDialogs()
    action?.()
  }
  const name = translate(title || 'BACK_LINK_KEY')
  const wordless = { accessKey, id, title: title && name, 'aria-label': name, onClick: closeDialogs }
  const isCurrent = controller.current === state
  return (
    <li className="line">
      {action && (
        <Button kind="quiet" accessKey={accessKey} id={id} onClick={run}>
          {toElements(label)}
        </Button>
      )}
      {url && (
        <a {...wordless} className={classNames('icon', image && 'dashboard-link')} href={url}>
          {image ? (
            <FallbackSrc className="photo" src={image} fallbackSrc="../images/blank-user.gif" />
          ) : (
            icon && <Icon name={icon} />
          )}
        </a>
      )}
      {state && !text && (
        <a {...wordless} className="icon" href={controller.address(state)}>
          {icon && <Icon name={icon} />}
        </a>
      )}
      {state && text && (
        <LinkButton
          kind="quiet"
          accessKey={accessKey}
          id={id}
          className={classNames(isCurrent && 'active')}
          aria-current={isCurrent}
          href={controller.address(state)}
        >
          {translate(text)}
        </LinkButton>
      )}
    </li>
  )
})

/** The ways back that the open state declares in its data. */
export const ZkBackLinks = widget(
  BackLinksController,
  observer(({ controller }: { controller: BackLinksController }) => (
    <ul className="line">
      {controller.links.map((link, index) => (
        <Links key={link.id ?? link.url ?? link.state ?? index} link={link} controller={controller} />
      ))}
    </ul>
  )),
)
