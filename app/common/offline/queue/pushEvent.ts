import type { EncounterTransaction } from '../../records/encounter'

/** What a waiting event asks to be sent: an encounter, an error log, or (without `type`) a patient. */
export type PushEvent =
  | { readonly type: 'encounter'; readonly encounterUuid: string; readonly dbName: string }
  | { readonly type: 'Error'; readonly uuid: string; readonly dbName: string }
  | { readonly type?: undefined; readonly url: string; readonly patientUuid: string; readonly dbName: string }

/** The event for a patient whom the server has, or will have when this one's turn comes: sent as an edit, not as a new patient. */
export const asEdit = (event: PushEvent): PushEvent =>
  event.type || event.url.includes(event.patientUuid) ? event : { ...event, url: event.url + event.patientUuid }

/** The lists of an encounter that the server would take twice. */
export type SentOrders = Pick<EncounterTransaction, 'orders' | 'drugOrders' | 'zanvikDiagnoses'>

/** What is remembered of earlier tries to send an item. */
export interface PostHistory {
  /** What the last post of an encounter carried: the server may have it, even if no answer came. */
  readonly sent?: SentOrders
  /** How often the server has answered that it doesn't know or allow this. */
  readonly refusals?: number
}

export interface QueueItem extends PostHistory {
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
  /** Takes the oldest ready item; with `after`, the oldest behind that one, so that a run meets each item once. */
  consumeFromEventQueue(after?: QueueItem): Promise<QueueItem | undefined>
  consumeFromErrorQueue(after?: QueueItem): Promise<QueueItem | undefined>
  removeFromQueue(item: Pick<QueueItem, 'id'>): Promise<QueueItem | undefined>
  releaseFromQueue(item: Pick<QueueItem, 'id'>): Promise<unknown>
  peekFromQueue(id: number): Promise<QueueItem | undefined>
  /** Puts the item's event on the error queue and takes the item away, in one step. */
  moveToErrorQueue(item: QueueItem): Promise<QueueItem>
  remember(item: Pick<QueueItem, 'id'>, history: PostHistory & { readonly data?: PushEvent }): Promise<unknown>

  /**
   * The one way to save a record that must reach the server: holds an event for the record while `write` stores it, then lets it go.
   * No crash in between loses the save. A failed write takes away only an event that this call put.
   * `write` may read the stored record and lay the new one over it: no download and no answer of the server is stored meanwhile.
   * An event that waits already stays as it is, so the edit of a patient that was never sent is still sent as a new patient.
   */
  saveAndQueue<T>(event: PushEvent, write: () => Promise<T>): Promise<T>
  /** Whether a change of this record (encounter, patient or error log) has not reached the server yet. */
  isUnsent(dbName: string, recordUuid: string): Promise<boolean>
  /** Those of the records that have such a change. */
  unsentAmong(dbName: string, recordUuids: readonly string[]): Promise<ReadonlySet<string>>
  /** Runs `work` while no window saves a record: what comes from the server is checked against the queue and stored this way. Keep it short. */
  betweenSaves<T>(work: () => Promise<T>): Promise<T>
  /** Runs `work` as the only push of this device. What an earlier push or save left behind when its page was closed is ready for it. */
  pushAlone<T>(work: () => Promise<T>): Promise<T>
}
