import { failureStatus, HttpFailure } from '../../../page/http/http'
import { inOrder } from '../../../util/calls/inOrder'
import { isRefusedByStore } from '../../store/core/storeFailure'
import { grouped } from '../../store/groupedWrite'
import type { PostponedObject } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { type Refused, storeInterchanged } from './interchanged'
import { mayBeOwn, type ReadObject, readObject, widthOf } from './objectReader'
import { storeObjects } from './objectStorage'
import type { Pull } from './pullServices'

/** What the server has answered for one address, or why this object alone could not be had. */
interface Answer {
  readonly url: string
  readonly found: ReadObject | Error
}

/**
 * Reads what was left out, because the device had an unsent change of it, the store refused it or the server didn't have
 * it. Answers the paths of those that cannot be had or stored now either. The error log tells why, and they are
 * tried again next time.
 */
export async function readPostponed(pull: Pull): Promise<readonly string[]> {
  const missing: string[] = []
  const refused: Refused[] = []
  const store = async (answers: readonly Answer[]) => {
    for (const answer of answers) {
      pull.unread.note(answer.url, failureStatus(answer.found))
      if (await isMissing(pull, answer, refused)) missing.push(answer.url)
    }
  }
  const asked = new Set<string>()
  const next = async () => (await due(pull)).filter(({ url }) => !asked.has(url) && !pull.unread.isAtRest(url))
  // What is read may name more.
  for (let objects = await next(); objects.length; objects = await next()) {
    for (const { url } of objects) asked.add(url)
    // Hundreds may wait, as after a server's module was switched off for a while, and no push runs meanwhile.
    await inOrder(objects.values(), object => ask(pull, object), store, widthOf(pull)).finally(() => pull.unread.keep())
  }
  for (const { object, failure } of await storeInterchanged(pull, refused)) {
    await pull.services.loggingService.logSyncError(
      pull.services.constants.hostURL + object.path,
      null,
      failure.message,
    )
    missing.push(object.path)
  }
  return missing
}

async function due({ services, database }: Pull): Promise<readonly PostponedObject[]> {
  const postponed = await storeOf(services).getPostponedObjects(database)
  const uuids = postponed.map(({ uuid }) => uuid)
  const unsent = await services.eventQueue.unsentAmong(database, uuids)
  return postponed.filter(({ uuid }) => !unsent.has(uuid))
}

async function ask(pull: Pull, { url, category }: PostponedObject): Promise<Answer> {
  const found = readObject(pull, { category, object: url })
  return {
    url,
    found: await found.catch(failure => {
      if (mayBeOwn(failure) || isRefusedByStore(failure)) return failure
      throw failure
    }),
  }
}

async function isMissing(pull: Pull, { url, found }: Answer, refused: Refused[]): Promise<boolean> {
  const { constants, loggingService } = pull.services
  // What the server doesn't have may never come: it is asked for again, but fails no run.
  if (failureStatus(found) === 404) return false
  if (found instanceof Error) {
    const { status, data } = found instanceof HttpFailure ? found : { status: null, data: found.message }
    await loggingService.logSyncError(constants.hostURL + url, status, data)
    return true
  }
  const isPostponedAgain = found.writes.some(write => write.operation === 'postponeObject' && write.args[0].url === url)
  const forget = isPostponedAgain ? [] : [grouped('forgetPostponedObject', url)]
  const object = { ...found, path: url, writes: [...found.writes, ...forget] }
  try {
    // If it has been changed on the device again by now, it stays postponed.
    await storeObjects(pull, [object])
  } catch (failure) {
    if (!isRefusedByStore(failure)) throw failure
    refused.push({ object, failure })
  }
  return false
}
