import { RetrospectiveEntry } from '../../domain/retrospectiveEntry'
import type { CookieStore } from '../../page/browser/cookies'
import type { PageSession } from '../../page/session'
import type { Constants } from '../../util/constants/constants'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Pick<Constants, 'retrospectiveEntryEncounterDateCookieName'>
  readonly session: Pick<PageSession, 'retrospectiveDate'>
}

const A_DAY = { path: '/', expires: 1 }

/** Back-dated entry: on from the choice of a past day until today is chosen, on this page and those that follow it. */
export class RetrospectiveEntryService {
  constructor(private readonly services: Services) {}

  getRetrospectiveEntry(): RetrospectiveEntry | undefined {
    const date = this.getRetrospectiveDate()
    return date ? RetrospectiveEntry.createFrom(date) : undefined
  }

  getRetrospectiveDate(): Date | null {
    return this.services.session.retrospectiveDate
  }

  /** Takes over the day that an earlier page has chosen. */
  initializeRetrospectiveEntry(): void {
    const date = this.services.$zanvikCookieStore.get(this.cookie)
    if (typeof date !== 'string' || !/^\d{4}-\d\d-\d\d/.test(date) || DateUtil.isInvalid(DateUtil.getDate(date))) return
    this.services.session.retrospectiveDate = DateUtil.getDate(date)
  }

  resetRetrospectiveEntry(date?: DateValue): void {
    const { $zanvikCookieStore, session } = this.services
    $zanvikCookieStore.remove(this.cookie, { path: '/' })
    session.retrospectiveDate = null
    if (!date || DateUtil.isSameDate(date, DateUtil.today())) return
    session.retrospectiveDate = DateUtil.getDate(date)
    $zanvikCookieStore.put(this.cookie, date, A_DAY)
  }

  private get cookie(): string {
    return this.services.constants.retrospectiveEntryEncounterDateCookieName
  }
}
