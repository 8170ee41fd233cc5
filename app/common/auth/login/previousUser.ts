import type { Results } from '../../records/common'
import type { ProviderRecord, UserRecord } from '../../records/user'
import type { LoginRecords } from './loginRecords'

export interface UserRecords {
  readonly user: UserRecord
  readonly providers: Results<ProviderRecord>
}

/** Some accounts have a system identifier only: their people work under the name that they typed. */
export const withUserName = (user: UserRecord, loginName: string): UserRecord =>
  user.username ? user : { ...user, username: loginName }

interface Previous {
  readonly username: string | null
  /** As it was typed: the server also lets people in by their system identifier. */
  readonly loginName: string
  readonly providers: Results<ProviderRecord>
}

/**
 * The user who was let in last. Kept apart from the latest answers of the server, which may be about somebody who was
 * turned away.
 */
export class PreviousUser {
  constructor(private readonly records: LoginRecords) {}

  keep(loginName: string, { user, providers }: UserRecords): void {
    this.records.setItem('previousUserInfo', user)
    this.records.setItem('previousUser', {
      username: user.username,
      loginName,
      providers,
    } satisfies Previous)
  }

  /** Nothing for the name of anybody else. */
  find(loginName: string): UserRecords | undefined {
    const previous = this.records.getItem<Previous>('previousUser')
    const user = this.records.getItem<UserRecord>('previousUserInfo')
    if (!previous || user?.username !== previous.username) return undefined
    const isSamePerson = [previous.username, previous.loginName].some(
      name => name?.toLowerCase() === loginName.toLowerCase(),
    )
    return isSamePerson ? { user: withUserName(user, loginName), providers: previous.providers } : undefined
  }

  forget(loginName: string): void {
    if (!this.find(loginName)) return
    this.records.deleteItem('previousUser')
    this.records.deleteItem('previousUserInfo')
  }
}
