/*
 * Decides whether the user has to name a host, and holds the text and message of the form that
 * asks for it. On start a stored host leads on to the setup page as soon as the shell is ready.
 * Otherwise typing and submitting go through the host check and a confirmation, and end at the
 * same page.
 */
import type { KeyValueStorage } from '../../common/page/browser/storage'
import { model } from '../../common/page/model'
import type { Shell } from '../shell'
import { isHost } from './isHost'

interface HostServices {
  readonly storage: KeyValueStorage
  readonly shell: Shell
  confirm(question: string): boolean
  openPage(address: string): void
}

const SETUP_PAGE = 'offline/index.html#/device/android'
const PACKAGED_FILES = '/android_asset/www/'

/** Asks once for the hospital's server. Every later start goes straight on. */
export class HostController {
  ipValue = ''
  message = ''

  constructor(private readonly services: HostServices) {
    model(this, { services: false })
  }

  start(): void {
    const { shell, storage } = this.services
    shell.onReady(() => {
      shell.hideKeyboardAccessoryBar()
      shell.styleStatusBar()
      // An empty stored host counts as none, so the form stays.
      if (storage.getItem('host')) this.openSetup()
    })
  }

  type(text: string): void {
    this.ipValue = text
    this.message = ''
  }

  submit(): void {
    const host = this.ipValue
    if (!isHost(host)) {
      this.message = 'Invalid IP address or hostname '
      return
    }
    // Taken off its object, confirm is called without a this, so an implementation must not need
    // one.
    const { storage, confirm } = this.services
    if (!confirm(`You are about to connect to ${host} Press Ok to continue or Cancel to re-enter IP address.`)) return
    // Both keys are written before the page is opened, because opening may replace this page.
    storage.setItem('host', host)
    storage.setItem('offlineRootDir', PACKAGED_FILES)
    this.openSetup()
  }

  private openSetup(): void {
    this.services.openPage(SETUP_PAGE)
  }
}
