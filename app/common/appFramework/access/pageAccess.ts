import { LOGIN_PAGE, LOGIN_REQUIRED } from '../../auth/leaving/loginRequests'
import type { SessionService } from '../../auth/sessionService'
import type { OfflineService } from '../../offline/offlineService'
import type { KeyValueStorage } from '../../page/browser/storage'
import type { Navigation } from '../../page/routing/navigation'
import type { AppService } from '../appService'
import { targetsOf } from '../extension'

export const LAUNCHER = '../home/index.html#/dashboard'
/** What the login page says to somebody who may use nothing else of the online client. */
const NOT_ALLOWED = 'LOGIN_LABEL_NOT_ALLOWED'

/** Pages whose configuration may lead to another page: first the launcher's, which mostly tells. */
const LINKING = ['home', 'registration', 'clinical']

interface Services {
  readonly appService: Pick<AppService, 'extensionsOf'>
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly offlineService: Pick<OfflineService, 'isOfflineApp'>
  readonly pageStorage: KeyValueStorage
  readonly sessionService: Pick<SessionService, 'destroy' | 'endServerSession'>
}

type GuardedPage = 'clinical' | 'registration'

const leadsTo = (page: GuardedPage) => new RegExp(`(^|/)${page}/(index\\.html)?([?#]|$)`)

/** For whoever waits for a screen of a page that is about to go. */
const never = () => new Promise<never>(() => {})

/** Lets people into a page only if they may use one of the links that lead there, or there is none. */
export class PageAccess {
  private isOpen = false

  constructor(private readonly services: Services) {}

  /** The user is known after `start`. Never over for whoever may not use the page: another one takes its place. */
  async require(page: GuardedPage, start: Promise<unknown>): Promise<void> {
    if (this.isOpen) await start
    else this.isOpen = await this.isOpenTo(page, start)
    if (!this.isOpen) await this.leadAway()
  }

  /** The online client has no other page, so nobody could log out any more: the login ends here. */
  async leadAway(): Promise<never> {
    const { navigation, offlineService, pageStorage, sessionService } = this.services
    const hasLauncher = offlineService.isOfflineApp()
    if (!hasLauncher) {
      await sessionService.destroy()
      await sessionService.endServerSession()
      pageStorage.setItem(LOGIN_REQUIRED, NOT_ALLOWED)
    }
    navigation.openPage(hasLauncher ? LAUNCHER : LOGIN_PAGE, { replace: true })
    return never()
  }

  /** Whether the user gets into the page that an address leads to. Those of other systems decide by themselves. */
  async mayFollow(address: string): Promise<boolean> {
    const page = (['clinical', 'registration'] as const).find(name => leadsTo(name).test(address))
    return !page || this.isOpenTo(page, Promise.resolve())
  }

  private async isOpenTo(page: GuardedPage, start: Promise<unknown>): Promise<boolean> {
    const leadsHere = leadsTo(page)
    let isLinked = false
    for (const app of LINKING.filter(name => name !== page)) {
      const [descriptor] = await Promise.all([this.services.appService.extensionsOf(app), start])
      const isOffered = descriptor.offersOneOf(extension =>
        targetsOf(extension).some(address => leadsHere.test(address)),
      )
      if (isOffered) return true
      isLinked ||= isOffered === false
    }
    return !isLinked
  }
}
