import { type Http, HttpFailure, NO_ANSWER } from '../page/http/http'
import type { UserRecord } from '../records/user'
import { oneAtATime } from '../util/calls/oneAtATime'
import type { Constants } from '../util/constants/constants'
import { sameRecord } from '../util/sameRecord'
import { type LoginRecords, type LoginStorage, loginRecords } from './login/loginRecords'
import { timeLimit } from './timeLimit'

type Properties = Readonly<Record<string, string>>

interface Kept {
  readonly properties: Properties
  /** A refused change stays on the device and goes out again with the next one. */
  readonly state: 'waiting' | 'refused' | 'sent'
}

interface Services {
  readonly constants: Pick<Constants, 'userUrl'>
  readonly http: Pick<Http, 'post'>
  readonly offlineService: LoginStorage
}

/** What each user has last chosen on this device. It holds on every page, whether or not the server has it yet. */
export class Preferences {
  private readonly records: LoginRecords

  constructor(private readonly services: Services) {
    this.records = loginRecords(services.offlineService)
  }

  /** The server's record with what was chosen here since. */
  addTo(record: UserRecord): UserRecord {
    return { ...record, userProperties: { ...record.userProperties, ...this.all()[record.uuid]?.properties } }
  }

  keep(userUuid: string, properties: Properties): void {
    this.write(userUuid, { properties, state: 'waiting' })
  }

  /** The server's record has just come: what was sent before is in it. */
  forgetSent(userUuid: string): void {
    if (this.all()[userUuid]?.state === 'sent') this.write(userUuid, undefined)
  }

  /** Sends what waits, one request at a time, so that an older choice never arrives last. */
  readonly send = oneAtATime(async (uuid: string): Promise<void> => {
    const kept = this.all()[uuid]
    if (kept?.state !== 'waiting') return
    const outcome = await this.post(uuid, kept.properties)
    const isStillLatest = sameRecord(this.all()[uuid], kept)
    if (isStillLatest) this.write(uuid, outcome)
  })

  private async post(uuid: string, properties: Properties): Promise<Kept> {
    const url = `${this.services.constants.userUrl}/${encodeURIComponent(uuid)}`
    // The choice holds on this device all the same: few people may change an account in some hospitals, and nobody who
    // works without a session at the server is sent to the login for having opened a record.
    const options = { timeout: timeLimit(false), expected: [401, 403] }
    try {
      const { data } = await this.services.http.post<Partial<UserRecord> | null>(
        url,
        { uuid, userProperties: properties },
        options,
      )
      return { properties: data?.userProperties ?? properties, state: 'sent' }
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      return { properties, state: [NO_ANSWER, 401].includes(failure.status) ? 'waiting' : 'refused' }
    }
  }

  private all(): Readonly<Record<string, Kept | undefined>> {
    return this.records.getItem('userProperties') ?? {}
  }

  private write(userUuid: string, kept: Kept | undefined): void {
    this.records.setItem('userProperties', { ...this.all(), [userUuid]: kept })
  }
}
