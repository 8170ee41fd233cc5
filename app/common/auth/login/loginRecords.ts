import type { OfflineService } from '../../offline/offlineService'

/** What a login leaves for the next page. The user's records name patients, among those seen last. */
const RECORDS = [
  'authenticationResponse',
  'newLogin',
  'previousUser',
  'previousUserInfo',
  'providerData',
  'userData',
  'userProperties',
] as const

type Name = (typeof RECORDS)[number]

export interface LoginRecords {
  getItem<T>(name: Name): T | null
  setItem(name: Name, value: unknown): void
  deleteItem(name: Name): void
}

export type LoginStorage = Pick<OfflineService, 'getItem' | 'setItem' | 'deleteItem' | 'isOfflineApp'>

/**
 * Where the records of the last login are kept. The online client shares its origin with the browser app, whose logins
 * without a server rest on theirs: it keeps its own.
 */
export function loginRecords(storage: LoginStorage): LoginRecords {
  const own = (key: string) => (storage.isOfflineApp() ? key : `online.${key}`)
  return {
    getItem: key => storage.getItem(own(key)),
    setItem: (key, value) => storage.setItem(own(key), value),
    deleteItem: key => storage.deleteItem(own(key)),
  }
}

/** A device logs its last user in by them without the server. A shared computer has no use for them. */
export function forgetRecords(storage: LoginStorage): void {
  const records = loginRecords(storage)
  if (!storage.isOfflineApp()) for (const name of RECORDS) records.deleteItem(name)
}

const LAST_CLIENT = 'loggedInThrough'
const clientOf = (storage: LoginStorage) => (storage.isOfflineApp() ? 'app' : 'online')

/** The cookies of a login reach both clients, but it counts only in the one where it was made. */
export const claimLogin = (storage: LoginStorage): void => storage.setItem(LAST_CLIENT, clientOf(storage))

export const isLoginOfOtherClient = (storage: LoginStorage): boolean =>
  (storage.getItem(LAST_CLIENT) ?? clientOf(storage)) !== clientOf(storage)

const SESSION_OF = 'serverSessionOf'

/** Whose session the server has given to this browser, empty once it has ended. Both clients send it. */
export const noteSession = (storage: LoginStorage, username: string): void => storage.setItem(SESSION_OF, username)

/** Whether it is the session of somebody else than the person who is logged in, such as one that a logout has left. */
export function isSessionLeft(storage: LoginStorage, username = ''): boolean {
  const owner = storage.getItem<string>(SESSION_OF)
  // After the app was deleted the browser may still hold one of which nothing is known.
  return owner === null ? username === '' : owner !== '' && owner.toLowerCase() !== username.toLowerCase()
}

/** After a login without the server, or where the session has been ended since. */
export const lacksSession = (storage: LoginStorage): boolean => storage.getItem(SESSION_OF) === ''
