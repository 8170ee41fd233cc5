import Dexie, { type Table } from 'dexie'
import type { PushEvent, QueueItem } from './pushEvent'

export const PUSH_QUEUE_DATABASE = 'Zanvik_push_queue'

export interface QueueRow extends QueueItem {
  /** Database and identifier of the record that the event is about. */
  readonly record: string
}

export class QueueDatabase extends Dexie {
  readonly items!: Table<QueueRow, number, Omit<QueueRow, 'id'>>

  constructor() {
    super(PUSH_QUEUE_DATABASE, { chromeTransactionDurability: 'strict' })
    this.version(1).stores({ items: '++id, [tube+state+priority+id], state, record' })
  }
}

export const recordKey = (dbName: string, uuid: string): string => `${dbName}/${uuid}`

export function recordOf(event: PushEvent): string {
  if (event.type === 'encounter') return recordKey(event.dbName, event.encounterUuid)
  return recordKey(event.dbName, event.type === 'Error' ? event.uuid : event.patientUuid)
}
