import { isRefusedByStore } from '../../store/core/storeFailure'
import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { postponed, type ReadObject } from './objectReader'
import type { Pull } from './pullServices'

/** What is written together with the objects up to this one, such as how far the event log has been read. */
export type Along = (last: ReadObject) => readonly GroupedWrite[]

/**
 * Stores objects of the server, all or none. Those of which the device has an unsent change are postponed.
 * No window can save between the look at the queue and the writing.
 */
export function storeObjects(
  { services, database }: Pull,
  objects: readonly ReadObject[],
  along?: Along,
): Promise<void> {
  const { eventQueue } = services
  const write = (group: readonly ReadObject[]) => {
    const last = group.at(-1)
    return storeOf(services).writeGroup(
      [...group.flatMap(({ writes }) => writes), ...(last && along ? along(last) : [])],
      database,
    )
  }
  const changeable = objects.flatMap(({ recordUuid }) => recordUuid ?? [])
  if (!changeable.length) return write(objects)
  return eventQueue.betweenSaves(async () => {
    const unsent = await eventQueue.unsentAmong(database, changeable)
    await write(
      objects.map(object => (object.recordUuid && unsent.has(object.recordUuid) ? postponed(object) : object)),
    )
  })
}

/** The same, but what the store refuses is postponed too, so that one odd record of the server holds up no other. */
export async function storeWhatCanBe(pull: Pull, objects: readonly ReadObject[], along?: Along): Promise<void> {
  try {
    await storeObjects(pull, objects, along)
  } catch (failure) {
    if (!isRefusedByStore(failure)) throw failure
    if (objects.length < 2) return storeObjects(pull, objects.map(postponed), along)
    const half = Math.floor(objects.length / 2)
    await storeWhatCanBe(pull, objects.slice(0, half), along)
    await storeWhatCanBe(pull, objects.slice(half), along)
  }
}
