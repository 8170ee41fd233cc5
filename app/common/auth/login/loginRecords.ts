import type { OfflineService } from '../../offline/offlineService'
import { diagnosticLog } from '../../util/diagnosticLog'

/**
 * All that is kept of logins beside the two cookies, which `SessionService` writes. The online client shares its origin
 * with the browser app, whose logins without a server rest on these records: each client has its own. They name
 * patients, among those whom the user has seen last.
 */
const OF_A_CLIENT = [
  'authenticationResponse',
  'newLogin',
  'previousUser',
  'previousUserInfo',
  'providerData',
  'userData',
  'userProperties',
] as const
/** Of the device, and of the browser with its cookies. */
const SHARED = [
  'LoginInformation',
  'lastWrongPassword',
  'loggedInThrough',
  'isLoginUnheard',
  'serverSessionOf',
] as const

type Name = (typeof OF_A_CLIENT)[number] | (typeof SHARED)[number]

export interface LoginRecords {
  getItem<T>(name: Name): T | null
  setItem(name: Name, value: unknown): void
  deleteItem(name: Name): void
}

export type LoginStorage = Pick<OfflineService, 'getItem' | 'setItem' | 'deleteItem' | 'isOfflineApp'>

/** A record that cannot be read must not stop a login: it counts as none. */
function readable<T>(read: () => T | null): T | null {
  try {
    return read()
  } catch (failure) {
    diagnosticLog('A record of the last login could not be read', failure)
    return null
  }
}

export function loginRecords(storage: LoginStorage): LoginRecords {
  const keyOf = (name: Name) =>
    storage.isOfflineApp() || SHARED.some(shared => shared === name) ? name : `online.${name}`
  return {
    getItem: name => readable(() => storage.getItem(keyOf(name))),
    setItem: (name, value) => storage.setItem(keyOf(name), value),
    deleteItem: name => storage.deleteItem(keyOf(name)),
  }
}

/** A device logs its last user in by them without the server. A shared computer has no use for them. */
export function forgetRecords(storage: LoginStorage): void {
  const records = loginRecords(storage)
  if (!storage.isOfflineApp()) for (const name of OF_A_CLIENT) records.deleteItem(name)
}

const clientOf = (storage: LoginStorage) => (storage.isOfflineApp() ? 'app' : 'online')

/** The cookies of a login reach both clients, but it counts only in the one where it was made. */
export const claimLogin = (storage: LoginStorage): void =>
  loginRecords(storage).setItem('loggedInThrough', clientOf(storage))

export const isLoginOfOtherClient = (storage: LoginStorage): boolean =>
  (loginRecords(storage).getItem('loggedInThrough') ?? clientOf(storage)) !== clientOf(storage)

/** Whose session the server has given to this browser, empty once it has ended. Both clients send it. */
export const noteSession = (storage: LoginStorage, username: string): void =>
  loginRecords(storage).setItem('serverSessionOf', username)

/** Whether it is the session of somebody else than the person who is logged in, such as one that a logout has left. */
export function isSessionLeft(storage: LoginStorage, username = ''): boolean {
  const owner = loginRecords(storage).getItem<string>('serverSessionOf')
  // After the app was deleted the browser may still hold one of which nothing is known.
  return owner === null ? username === '' : owner !== '' && owner.toLowerCase() !== username.toLowerCase()
}

/** After a login without the server, or where the session has been ended since. */
export const lacksSession = (storage: LoginStorage): boolean => loginRecords(storage).getItem('serverSessionOf') === ''
