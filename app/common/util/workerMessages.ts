/** Asks the service worker whether more than one window of the app is open; it answers with the same type. */
export const CHECK_FOR_MULTIPLE_CLIENTS = 'checkForMultipleClients'

/** What the page and the service worker tell each other. */
export interface WorkerMessage {
  readonly type: typeof CHECK_FOR_MULTIPLE_CLIENTS
  readonly data?: boolean
}
