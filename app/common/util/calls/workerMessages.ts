export const CHECK_FOR_MULTIPLE_CLIENTS = 'checkForMultipleClients'

/** What a page and the browser app's service worker say to each other. */
export interface WorkerMessage {
  readonly type: typeof CHECK_FOR_MULTIPLE_CLIENTS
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

/** Whether the app is open in another window too. Before the worker is installed nobody knows of one. */
export async function hasOtherWindows(
  workers: ServiceWorkerContainer,
  active: ServiceWorker | null | undefined,
): Promise<boolean> {
  if (!active) return false
  return new Promise(answer => {
    addListener(workers, CHECK_FOR_MULTIPLE_CLIENTS, data => answer(data === true))
    active.postMessage({ type: CHECK_FOR_MULTIPLE_CLIENTS } satisfies WorkerMessage)
  })
}
