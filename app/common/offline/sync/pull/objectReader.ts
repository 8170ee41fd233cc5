import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import type { LogEvent } from '../eventLogService'
import { visitOf } from '../visitOf'
import { kindOf, pathOf } from './eventObjects'
import type { IdentifierTypeRecord, KnownTypes } from './preparePatient'
import type { PullServices } from './pullServices'

/** What an event has told of, read from the server and ready to be stored. */
export interface ReadObject {
  readonly eventUuid: string | null
  readonly category: string
  readonly path: string
  readonly uuid: string
  /** Set for records that this device may have changed and not yet sent. */
  readonly recordUuid?: string
  readonly writes: readonly GroupedWrite[]
}

export async function knownTypes(services: PullServices): Promise<KnownTypes> {
  const store = storeOf(services)
  const [attributes, identifiers] = await Promise.all([store.getAttributeTypes(), store.getReferenceData<readonly IdentifierTypeRecord[]>('IdentifierTypes')])
  return { attributes, identifiers: identifiers?.data ?? [] }
}

export async function readObject(services: PullServices, types: KnownTypes, event: LogEvent): Promise<ReadObject> {
  const { constants, eventLogService } = services
  const uuid = event.object.match(constants.uuidRegex)?.[0] ?? ''
  const read = { eventUuid: event.uuid ?? null, category: event.category, uuid }
  const kind = kindOf(event.category)
  if (!kind) return { ...read, path: event.object, writes: [] }
  const path = pathOf(event, uuid, constants.offlineZanvikEncounterUrl)
  const { data } = await eventLogService.getDataForUrl(constants.hostURL + path)
  const writes = await kind.writes(data, { types, uuid, visitOf: encounter => visitOf(services, encounter) })
  return { ...read, path, recordUuid: kind.recordUuid?.(data), writes }
}
