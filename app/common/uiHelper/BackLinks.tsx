import type { StateObject, UIRouter } from '@uirouter/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { Markup } from '../page/markup'
import { model } from '../page/model'
import { useServices, widget } from '../page/screen'
import { useTranslate } from '../page/translation'
import { classNames } from '../ui/classNames'
import { Icon } from '../ui/Icon'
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

export class BackLinksController {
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

function Photo({ address }: { address: string }) {
  const [shown, setShown] = useState(address)
  return <img className="photo" src={shown} alt="" onError={() => setShown('../images/blank-user.gif')} />
}

function Links({ link, controller }: { link: BackLink; controller: BackLinksController }) {
  const { markup } = useServices<{ markup?: Markup }>()
  const translate = useTranslate()
  const close = () => controller.inputs.closeAllDialogs?.()
  const { action, url, state, text, label, image, icon, title } = link
  const shared = { accessKey: link.accessKey, id: link.id, title, 'aria-label': title }
  const run = () => {
    close()
    action?.()
  }
  return (
    <li className="line">
      {action && (
        <button type="button" {...shared} className="icon" onClick={run}>
          {markup?.draw(label, {}) ?? label}
        </button>
      )}
      {url && (
        <a {...shared} className={classNames('icon', image && 'dashboard-link')} href={url} onClick={close}>
          {image ? <Photo address={image} /> : icon && <Icon name={icon} />}
        </a>
      )}
      {state && !text && (
        <a {...shared} className="icon" href={controller.address(state)} onClick={close}>
          {icon && <Icon name={icon} />}
        </a>
      )}
      {state && text && (
        <a {...shared} className={classNames('button', 'quiet', controller.current === state && 'active')} href={controller.address(state)}>
          {translate(text)}
        </a>
      )}
    </li>
  )
}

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
