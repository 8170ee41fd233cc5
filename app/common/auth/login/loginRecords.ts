import type { OfflineService } from '../../offline/offlineService'

export type LoginRecords = Pick<OfflineService, 'getItem' | 'setItem' | 'deleteItem'>
export type LoginStorage = LoginRecords & Pick<OfflineService, 'isOfflineApp'>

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

const LAST_CLIENT = 'loggedInThrough'
const clientOf = (storage: LoginStorage) => (storage.isOfflineApp() ? 'app' : 'online')

/** The cookies of a login reach both clients, but it counts only in the one where it was made. */
export const claimLogin = (storage: LoginStorage): void => storage.setItem(LAST_CLIENT, clientOf(storage))

export const isLoginOfOtherClient = (storage: LoginStorage): boolean =>
  (storage.getItem(LAST_CLIENT) ?? clientOf(storage)) !== clientOf(storage)

const SESSION_OF = 'serverSessionOf'

/** Whose session the server has given to this browser, empty once it has ended. Both clients send it. */
export const noteSession = (storage: LoginStorage, username: string): void => storage.setItem(SESSION_OF, username)

/** Nobody's, when it is not known or nobody is logged in: a device keeps its session through a logout. */
export function isSessionOfOther(storage: LoginStorage, username = ''): boolean {
  const owner = storage.getItem<string>(SESSION_OF) ?? ''
  return owner !== '' && username !== '' && owner.toLowerCase() !== username.toLowerCase()
}
