import { observer } from 'mobx-react-lite'
import type { AppUpdateService } from '../offline/sync/job/appUpdateService'
import type { MessagingService } from '../page/messages'
import { model } from '../page/model'
import type { PageEvents } from '../page/pageEvents'
import { widget } from '../page/screen'
import type { AppUpdate } from '../records/appUpdate'
import { Button } from '../ui/Button'
import { Dialog } from '../ui/Dialog'

interface Services {
  readonly AppUpdateService: { updateApp(url: string): unknown }
  readonly appUpdateService: Pick<AppUpdateService, 'stored' | 'isUpdateAvailable'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly offlineService: { isAndroidApp(): boolean }
  readonly pageEvents: PageEvents
}

/** The addresses come from a file that anybody can be made to read, so only these kinds of them are followed. */
const hasScheme = (address: string | undefined, ...schemes: readonly string[]): address is string =>
  schemes.some(scheme => address?.startsWith(`${scheme}://`)) && URL.canParse(address ?? '')

/** The way to a newer version of the app: the shell of a tablet installs it, in a browser it is a link. */
export class AppUpdateController {
  /** The update that the open dialog is about. */
  offered: AppUpdate | null = null
  private isAvailable = false

  constructor(private readonly services: Services) {
    model(this, { services: false })
  }

  start() {
    const { appUpdateService, pageEvents } = this.services
    const look = () => {
      this.isAvailable = appUpdateService.isUpdateAvailable()
    }
    look()
    const stopLooking = pageEvents.on('syncEnded', look)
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
    return hasScheme(address, 'http', 'https') ? address : undefined
  }

  isUpdateAvailable(): boolean {
    return this.isAvailable
  }

  update(url?: string): void {
    const { AppUpdateService, appUpdateService, messagingService, pageEvents } = this.services
    if (!this.isAndroid) {
      pageEvents.emit('updateOffered', appUpdateService.stored ?? {})
      return
    }
    const address = url ?? appUpdateService.stored?.latestAndroidAppUrl
    if (hasScheme(address, 'https')) AppUpdateService.updateApp(address)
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
  observer(({ controller }) => (controller.isUpdateAvailable() ? <Button onClick={() => controller.update()}>Update</Button> : null)),
)

/** Belongs into the frame of every page. There is one dialog, however often an update is offered. */
export const AppUpdatePopup = widget(
  AppUpdateController,
  observer(({ controller }) => {
    const { offered, isAndroid, downloadAddress } = controller
    if (!offered) return null
    return (
      <Dialog onClose={() => controller.close()} closeLabel="×">
        <p>App requires an update</p>
        {isAndroid ? (
          <Button kind="main" onClick={() => controller.update(offered.latestAndroidAppUrl)}>
            Update
          </Button>
        ) : (
          <p>
            Please download the app from{' '}
            {downloadAddress ? (
              // biome-ignore lint/a11y/noAmbiguousAnchorText: the sentence around it says where it leads.
              <a href={downloadAddress} target="_blank" rel="noopener">
                link
              </a>
            ) : (
              'link'
            )}
          </p>
        )}
      </Dialog>
    )
  }),
)
