import type { ErrorLogEvent } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { PATIENCE } from '../download'
import type { PushServices } from './pushServices'

export async function sendErrorLog(
  services: PushServices,
  { uuid }: ErrorLogEvent,
  database: Database | undefined,
): Promise<boolean> {
  const store = storeOf(services)
  const row = await store.getErrorLogByUuid(uuid, database)
  if (!row?.uuid) return false
  await services.http.post(services.constants.loggingUrl, row, { patience: PATIENCE })
  await store.deleteErrorFromErrorLog(uuid, database)
  return true
}
