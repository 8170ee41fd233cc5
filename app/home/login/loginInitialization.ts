import { HttpFailure } from '../../common/page/http'
import type { MessagingService } from '../../common/page/messages'
import type { LoginLocation } from '../../common/records/metadata'
import type { LocationDomainService } from '../../common/strategies/domainServices'
import type { Spinner } from '../../common/uiHelper/spinner'

interface Services {
  readonly locationService: Pick<LocationDomainService, 'getAllByTag'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly spinner: Pick<Spinner, 'forPromise'>
}

export interface LoginData {
  readonly locations: readonly LoginLocation[]
}

/** What the login screen opens with. A failure is told here; nothing more is left to say of it. */
export async function loginInitialization({ locationService, messagingService, spinner }: Services): Promise<LoginData> {
  try {
    const { data } = await spinner.forPromise(locationService.getAllByTag('Login Location'))
    return { locations: data.results }
  } catch (failure) {
    messagingService.showMessage('error', failure instanceof HttpFailure ? 'MESSAGE_START_OPENMRS' : String(failure))
    return Promise.reject()
  }
}
