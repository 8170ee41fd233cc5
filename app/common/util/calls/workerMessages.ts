import { pause } from './pause'

export const CHECK_FOR_MULTIPLE_CLIENTS = 'checkForMultipleClients'
export const TAKE_OVER = 'takeOver'

/**
 * How long a worker may take to answer, in milliseconds. Well beyond the longest request that the old version may still
 * have to end.
 */
const PATIENCE = 10_000

/** What a page and the browser app's service worker say to each other. */
export interface WorkerMessage {
  readonly type: typeof CHECK_FOR_MULTIPLE_CLIENTS | typeof TAKE_OVER
  /** In the worker's answer: whether more than one window of the app is open. */
  readonly data?: boolean
}

function addListener(
  workers: ServiceWorkerContainer,
  type: WorkerMessage['type'],
  callback: (data: WorkerMessage['data']) => void,
): void {
  workers.addEventListener('message', ({ data: message }: MessageEvent<WorkerMessage>) => {
    if (message.type === type) callback(message.data)
  })
}

/**
 * Puts the version that waits in the place of the old one. Only for a page that is the app's only one, and needs no more
 * of its own files: those of the old version go. An earlier version that a hospital has put back may not know the
 * question, and the app opens all the same.
 */
export async function takeOver(waiting: ServiceWorker | null): Promise<void> {
  if (!waiting) return
  const settled = new Promise<void>(done => {
    waiting.addEventListener('statechange', () => {
      if (waiting.state === 'activated' || waiting.state === 'redundant') done()
    })
  })
  waiting.postMessage({ type: TAKE_OVER } satisfies WorkerMessage)
  await Promise.race([settled, pause(PATIENCE)])
}

/**
 * Whether the app is open in another window too. Before the worker is installed nobody knows of one. A worker whose file
 * was fetched while it was still empty on the server runs too, and never answers: then this is undefined. The app opens
 * all the same, and takes the next version.
 */
export async function hasOtherWindows(
  workers: ServiceWorkerContainer,
  active: ServiceWorker | null | undefined,
): Promise<boolean | undefined> {
  if (!active) return false
  const told = new Promise<boolean>(answer => {
    addListener(workers, CHECK_FOR_MULTIPLE_CLIENTS, data => answer(data === true))
    active.postMessage({ type: CHECK_FOR_MULTIPLE_CLIENTS } satisfies WorkerMessage)
  })
  return Promise.race([told, pause(PATIENCE).then(() => undefined)])
}
