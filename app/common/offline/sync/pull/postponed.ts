import { failureStatus, HttpFailure } from '../../../page/http/http'
import type { PostponedObject } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { grouped } from './groupedWrite'
import { readObject } from './objectReader'
import { isRefusal, storeObjects } from './objectStorage'
import type { Pull } from './pullServices'

/**
 * Reads what was left out, because the device had an unsent change of it, the store refused it or the server didn't have
 * it. Answers the paths of those that cannot be had or stored now either. The error log tells why, and they are
 * tried again next time.
 */
export async function readPostponed(pull: Pull): Promise<readonly string[]> {
  const missing: string[] = []
  for (const object of await due(pull)) {
    try {
      await readAgain(pull, object)
    } catch (failure) {
      // What the server doesn't have may never come: it is asked for again, but fails no run.
      if (failureStatus(failure) === 404) continue
      await logOrThrow(pull, object, failure)
      missing.push(object.url)
    }
  }
  return missing
}

async function due({ services, database }: Pull): Promise<readonly PostponedObject[]> {
  const postponed = await storeOf(services).getPostponedObjects(database)
  const uuids = postponed.map(({ uuid }) => uuid)
  const unsent = await services.eventQueue.unsentAmong(database, uuids)
  return postponed.filter(({ uuid }) => !unsent.has(uuid))
}

/** If it has been changed on the device again by now, it stays postponed. */
async function readAgain(pull: Pull, { url, category }: PostponedObject): Promise<void> {
  const object = await readObject(pull, { category, object: url })
  await storeObjects(pull, [{ ...object, writes: [...object.writes, grouped('forgetPostponedObject', url)] }])
}

/**
 * What concerns this object alone is logged. Anything else, such as a lost connection or an ended session, would meet
 * the others too.
 */
function logOrThrow({ services }: Pull, { url }: PostponedObject, failure: unknown): Promise<void> {
  const { constants, loggingService } = services
  if (isRefusal(failure)) return loggingService.logSyncError(constants.hostURL + url, null, failure.message)
  if (failure instanceof HttpFailure && failure.status >= 400 && failure.status !== 401)
    return loggingService.logSyncError(failure.url, failure.status, failure.data)
  throw failure
}
