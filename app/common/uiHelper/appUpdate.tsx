import { createAtom } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { AppUpdateService } from '../offline/sync/job/appUpdateService'
import type { MessagingService } from '../page/messages/messages'
import { model } from '../page/model'
import type { PageEvents } from '../page/pageEvents'
import { widget } from '../page/screen'
import { useTranslate } from '../page/translation'
import type { AppUpdate } from '../records/appUpdate'
import { Button } from '../ui/Button'
import { Dialog } from '../ui/Dialog'
import { Notice } from '../ui/Notice'

interface Services {
  readonly AppUpdateService: { updateApp(url: string): unknown }
  readonly appUpdateService: Pick<AppUpdateService, 'stored' | 'isUpdateAvailable'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly offlineService: { isAndroidApp(): boolean }
  readonly pageEvents: PageEvents
}

/** The addresses come from a file that is read without a login, so only these kinds of them are followed. */
const PACKAGE_ADDRESS = /^https:\/\/[^\s/]/i
const PAGE_ADDRESS = /^https?:\/\/[^\s/]/i

/** The way to a newer version of the app: the shell of a tablet installs it, in a browser it is a link. */
class AppUpdateController {
  /** The update that the open dialog is about. */
  offered: AppUpdate | null = null
  private readonly news = createAtom('news of an update')

  constructor(private readonly services: Services) {
    model(this, { services: false })
  }

  start() {
    const { pageEvents } = this.services
    const stopLooking = pageEvents.on('syncEnded', () => this.news.reportChanged())
    const stopListening = pageEvents.on('updateOffered', update => {
      this.offered = update
    })
    return () => {
      stopLooking()
      stopListening()
    }
  }

  get isAndroid(): boolean {
    return this.services.offlineService.isAndroidApp()
  }

  get downloadAddress(): string | undefined {
    const address = this.offered?.latestChromeAppUrl
    return address && PAGE_ADDRESS.test(address) ? address : undefined
  }

  /** Asked only by what shows it: a tablet's shell holds the page up while it tells its version. */
  isUpdateAvailable(): boolean {
    this.news.reportObserved()
    return this.services.appUpdateService.isUpdateAvailable()
  }

  update(url?: string): void {
    const { AppUpdateService, appUpdateService, messagingService, pageEvents } = this.services
    if (!this.isAndroid) {
      pageEvents.emit('updateOffered', appUpdateService.stored ?? {})
      return
    }
    const address = url ?? appUpdateService.stored?.latestAndroidAppUrl
    if (address && PACKAGE_ADDRESS.test(address)) AppUpdateService.updateApp(address)
    else messagingService.showMessage('error', 'APP_UPDATE_ADDRESS_KEY')
    this.close()
  }

  close(): void {
    this.offered = null
  }
}

/** Stands in the header of a page while there is a newer version. */
export const AppUpdateButton = widget(
  AppUpdateController,
  observer(({ controller }) => {
    const translate = useTranslate()
    return controller.isUpdateAvailable() ? (
      <Button onClick={() => controller.update()}>{translate('Update')}</Button>
    ) : null
  }),
)

function DownloadLink({ address }: { address: string | undefined }) {
  const translate = useTranslate()
  if (!address) return <Notice kind="bad">{translate('APP_UPDATE_ADDRESS_KEY')}</Notice>
  return (
    <p>
      {translate('Please download the app from')}{' '}
      <a href={address} target="_blank" rel="noopener">
        {translate('link')}
      </a>
    </p>
  )
}

/** Belongs into the frame of every page that synchronises. There is one dialog, however often an update is offered. */
export const AppUpdatePopup = widget(
  AppUpdateController,
  observer(({ controller }) => {
    const translate = useTranslate()
    const { offered, isAndroid, downloadAddress } = controller
    if (!offered) return null
    return (
      <Dialog
        title={translate('App requires an update')}
        onClose={() => controller.close()}
        closeLabel={translate('DIALOG_CLOSE_KEY')}
      >
        {isAndroid ? (
          <Button kind="main" onClick={() => controller.update(offered.latestAndroidAppUrl)}>
            {translate('Update')}
          </Button>
        ) : (
          <DownloadLink address={downloadAddress} />
        )}
      </Dialog>
    )
  }),
)
