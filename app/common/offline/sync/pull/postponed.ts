import { allEnded } from '../../../util/allEnded'
import type { PostponedObject } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { reportObject } from './categoryRun'
import { grouped } from './groupedWrite'
import { readObject } from './objectReader'
import { isRefusal, storeObjects } from './objectStorage'
import type { KnownTypes } from './preparePatient'
import type { PullServices } from './pullServices'

/** Reads what was left out earlier, because the device had an unsent change of it or because the store refused it. */
export async function readPostponed(services: PullServices, types: KnownTypes): Promise<void> {
  const store = storeOf(services)
  const postponed = await store.getPostponedObjects()
  const uuids = postponed.map(({ uuid }) => uuid)
  const unsent = await services.eventQueue.unsentAmong(store.getCurrentDbName() ?? '', uuids)
  await allEnded(postponed.filter(({ uuid }) => !unsent.has(uuid)).map(object => readAgain(services, types, object)))
}

async function readAgain(services: PullServices, types: KnownTypes, { url, category }: PostponedObject): Promise<void> {
  try {
    const object = await readObject(services, types, { category, object: url })
    await storeObjects(services, [{ ...object, writes: [...object.writes, grouped('forgetPostponedObject', url)] }], () => [])
  } catch (failure) {
    if (isRefusal(failure)) return
    await reportObject(services, failure)
    throw failure
  }
}
