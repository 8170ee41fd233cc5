import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { grouped } from './groupedWrite'
import type { ReadObject } from './objectReader'
import type { PullServices } from './pullServices'

/** What is written together with the objects up to this one, such as how far the event log has been read. */
type Along = (last: ReadObject) => readonly GroupedWrite[]

const noteOf = ({ path: url, category, uuid, recordUuid }: ReadObject) => grouped('postponeObject', { url, category, uuid: recordUuid ?? uuid })

/** Stores objects of the server, all or none. Those of which the device has an unsent change are only noted, to be read again once it is sent. */
export async function storeObjects(services: PullServices, objects: readonly ReadObject[], along: Along): Promise<void> {
  const store = storeOf(services)
  const last = objects.at(-1)
  if (!last) return
  const changeable = objects.flatMap(({ recordUuid }) => recordUuid ?? [])
  const write = async () => {
    const unsent = await services.eventQueue.unsentAmong(store.getCurrentDbName() ?? '', changeable)
    const writes = objects.flatMap(object => (object.recordUuid && unsent.has(object.recordUuid) ? [noteOf(object)] : object.writes))
    await store.writeGroup([...writes, ...along(last)])
  }
  await (changeable.length ? services.eventQueue.betweenSaves(write) : write())
}

/** The record breaks a rule of the store, such as an identifier that another patient has. It will be refused until somebody changes it. */
export const isRefusal = (failure: unknown) => ['refused', 201].includes((failure as { code?: string | number } | null)?.code ?? '')

/** The same, but what the store refuses is noted and reported too, so that one odd record of the server holds up no other. */
export async function storeWhatCanBe(services: PullServices, objects: readonly ReadObject[], along: Along): Promise<void> {
  try {
    await storeObjects(services, objects, along)
  } catch (failure) {
    if (!isRefusal(failure)) throw failure
    const [first, ...others] = objects
    if (others.length) for (const object of objects) await storeWhatCanBe(services, [object], along)
    else if (first) await noteRefused(services, first, along, failure as Error)
  }
}

async function noteRefused(services: PullServices, object: ReadObject, along: Along, { message }: Error): Promise<void> {
  await storeOf(services).writeGroup([noteOf(object), ...along(object)])
  await services.loggingService.logSyncError(services.constants.hostURL + object.path, null, message)
}
