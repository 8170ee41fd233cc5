/** What a waiting event asks to be sent: an encounter, an error log, or (without `type`) a patient. */
export type PushEvent =
  | { readonly type: 'encounter'; readonly encounterUuid: string; readonly dbName: string }
  | { readonly type: 'Error'; readonly uuid: string; readonly dbName: string }
  | { readonly type?: undefined; readonly url: string; readonly patientUuid: string; readonly dbName: string }

export interface QueueItem {
  readonly id: number
  readonly data: PushEvent
  readonly tube: 'event_queue' | 'error_queue'
  readonly priority: number
  readonly ttr: number
  readonly expire?: number
  readonly state?: 'ready' | 'reserved' | 'buried'
}

/** The persistent queue of what the device still has to send. */
export interface PushQueue {
  getCount(): Promise<number>
  getErrorCount(): Promise<number>
  addToEventQueue(event: PushEvent): Promise<QueueItem>
  addToErrorQueue(event: PushEvent): Promise<QueueItem>
  consumeFromEventQueue(): Promise<QueueItem | undefined>
  consumeFromErrorQueue(): Promise<QueueItem | undefined>
  removeFromQueue(item: Pick<QueueItem, 'id'>): Promise<QueueItem | undefined>
  releaseFromQueue(item: Pick<QueueItem, 'id'>): Promise<unknown>
  peekFromQueue(id: number): Promise<QueueItem | undefined>

  /**
   * The one way to save a record that must reach the server: holds an event for the record while `write` stores it, then lets it go.
   * No crash in between loses the save. A failed write takes away only an event that this call put.
   */
  saveAndQueue<T>(event: PushEvent, write: () => Promise<T>): Promise<T>
  /** Whether a change of this record (encounter, patient or error log) has not reached the server yet. */
  isUnsent(dbName: string, recordUuid: string): Promise<boolean>
}
