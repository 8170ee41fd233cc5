import type { OfflineService } from '../offline/offlineService'
import type { Results } from '../records/common'
import type { ProviderRecord, UserRecord } from '../records/user'

export interface UserRecords {
  readonly user: UserRecord
  readonly providers: Results<ProviderRecord>
}

interface Previous {
  readonly username: string
  /** As it was typed: the server also lets people in by their system identifier. */
  readonly loginName: string
  readonly providers: Results<ProviderRecord>
}

/**
 * The user who was let in last. Kept apart from the latest answers of the server, which may be about somebody who was
 * turned away.
 */
export class PreviousUser {
  constructor(
    private readonly services: { readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'deleteItem'> },
  ) {}

  keep(loginName: string, { user, providers }: UserRecords): void {
    this.services.offlineService.setItem('previousUserInfo', user)
    this.services.offlineService.setItem('previousUser', {
      username: user.username,
      loginName,
      providers,
    } satisfies Previous)
  }

  /** Nothing for the name of anybody else. */
  find(loginName: string): UserRecords | undefined {
    const previous = this.services.offlineService.getItem<Previous>('previousUser')
    const user = this.services.offlineService.getItem<UserRecord>('previousUserInfo')
    if (!previous || user?.username !== previous.username) return undefined
    const isSamePerson = [previous.username, previous.loginName].some(
      name => name.toLowerCase() === loginName.toLowerCase(),
    )
    return isSamePerson ? { user, providers: previous.providers } : undefined
  }

  forget(loginName: string): void {
    if (!this.find(loginName)) return
    this.services.offlineService.deleteItem('previousUser')
    this.services.offlineService.deleteItem('previousUserInfo')
  }
}
