import type { PushEvent } from '../../queue/pushEvent'
import { storeOf } from '../../store/storeOf'
import { PATIENCE } from '../download'
import type { Send } from './pushServices'

type ErrorEvent = Extract<PushEvent, { type: 'Error' }>

export const sendErrorLog: Send<ErrorEvent> = async (services, _, { uuid }, database) => {
  const store = storeOf(services)
  const row = await store.getErrorLogByUuid(uuid, database)
  if (!row?.uuid) return false
  await services.http.post(services.constants.loggingUrl, row, { patience: PATIENCE })
  await store.deleteErrorFromErrorLog(uuid, database)
  return true
}
