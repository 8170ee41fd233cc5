import type { EncounterTransaction, PostedParts } from '../../records/encounter'

export interface EncounterEvent {
  readonly type: 'encounter'
  readonly encounterUuid: string
  readonly dbName: string
}

export interface ErrorLogEvent {
  readonly type: 'Error'
  readonly uuid: string
  readonly dbName: string
}

export interface PatientEvent {
  readonly type?: undefined
  /** Where the patient is posted: the address of one whom the server has ends with the patient's identifier. */
  readonly url: string
  readonly patientUuid: string
  readonly dbName: string
}

/** Names a record that is to be sent. What is sent is the record as it stands then. */
export type PushEvent = EncounterEvent | ErrorLogEvent | PatientEvent

/** What is remembered of earlier tries to send an item. */
export interface PostHistory {
  /**
   * Set before a post begins, for an encounter to what the post carries. The server may have stored it whatever came
   * back: no answer, a failure after the storing, or the refusal of a second copy that the browser sent by itself when
   * its connection broke.
   */
  readonly posted?: PostedParts
  /** What the server has taken of an encounter of which it refuses the rest. */
  readonly taken?: EncounterTransaction
  /** How often it has met each trouble that may concern all records: "forbidden" or "dropped". */
  readonly met?: Readonly<Record<string, number>>
  /** What the server has said last of why it refuses it, in words for people. */
  readonly refusal?: string
}

export interface QueueItem extends PostHistory {
  readonly id: number
  readonly data: PushEvent
  readonly tube: 'event_queue' | 'error_queue'
  readonly priority: number
  readonly ttr: number
  readonly expire?: number
  readonly state: 'ready' | 'reserved'
}

/** The persistent queue of what the device still has to send. */
export interface PushQueue {
  getCount(): Promise<number>
  getErrorCount(): Promise<number>
  /** The counts leave out what is reserved, as by a page that was closed in the middle of a save. This doesn't. */
  isEmpty(): Promise<boolean>
  addToEventQueue(event: PushEvent): Promise<QueueItem>
  addToErrorQueue(event: PushEvent): Promise<QueueItem>
  /**
   * Takes the oldest ready item; with `after`, the oldest behind that one, so that a run meets each item once.
   * An item waits for as long as an earlier one of its record is there: only that one knows what the server may have
   * already.
   */
  consumeFromEventQueue(after?: QueueItem): Promise<QueueItem | undefined>
  consumeFromErrorQueue(after?: QueueItem): Promise<QueueItem | undefined>
  removeFromQueue(item: Pick<QueueItem, 'id'>): Promise<QueueItem | undefined>
  releaseFromQueue(item: Pick<QueueItem, 'id'>): Promise<unknown>
  peekFromQueue(id: number): Promise<QueueItem | undefined>
  /** What stands behind an item, without taking it. It may be another one's turn by the time this one is done. */
  peekBehind(item: QueueItem): Promise<QueueItem | undefined>
  /** Puts the item's event on the error queue and takes the item away, in one step. */
  moveToErrorQueue(item: QueueItem): Promise<QueueItem>
  /** The items of records that the server has refused, in any database. They are tried again with every push. */
  getRefused(): Promise<readonly QueueItem[]>
  /** Keeps it with the reserved item, safe from any crash. The item's time to run begins anew. */
  remember(item: Pick<QueueItem, 'id'>, history: PostHistory): Promise<unknown>

  /**
   * The one way to save a record that must reach the server: holds an event for the record while `write` stores it,
   * then lets it go.
   * No crash in between loses the save. A failed write takes away only an event that this call put.
   * `write` may read the stored record and lay the new one over it: no other save, download or answer of the server is
   * stored meanwhile. It hears whether an earlier change of the record has yet to reach the server.
   * An event that waits already stays as it is, so the edit of a patient that was never sent is still sent as a new
   * patient.
   */
  saveAndQueue<T>(event: PushEvent, write: (wasUnsent: boolean) => Promise<T>): Promise<T>
  /** Several saves as one step: nothing else is stored before the last of them. Each goes through the given `save`. */
  saveTogether<T>(saves: (save: PushQueue['saveAndQueue']) => Promise<T>): Promise<T>
  /** Whether a change of this record (encounter, patient or error log) has not reached the server yet. */
  isUnsent(dbName: string, recordUuid: string): Promise<boolean>
  /** Those of the records that have such a change. */
  unsentAmong(dbName: string, recordUuids: readonly string[]): Promise<ReadonlySet<string>>
  /**
   * Runs `work` while no window saves a record: what comes from the server is checked against the queue and stored this
   * way. Keep it short.
   */
  betweenSaves<T>(work: () => Promise<T>): Promise<T>
  /**
   * Runs `work` while no other push runs on this device. It begins when what a closed page has left reserved is ready
   * again.
   */
  pushAlone<T>(work: () => Promise<T>): Promise<T>
}
