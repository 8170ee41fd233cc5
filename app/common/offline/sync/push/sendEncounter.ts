import { mergeServerAnswer, unsentPart } from '../../../domain/encounterMerge'
import { failureStatus } from '../../../page/http'
import type { EncounterTransaction } from '../../../records/encounter'
import type { PushEvent, SentOrders } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { PATIENCE } from '../download'
import { visitOf } from '../visitOf'
import { mergeLostAnswer } from './lostAnswer'
import { AS_JSON, type PushServices, type Send } from './pushServices'

type EncounterEvent = Extract<PushEvent, { type: 'encounter' }>

export const sendEncounter: Send<EncounterEvent> = async (services, item, { encounterUuid }, database) => {
  const { constants, eventQueue, http } = services
  if (item.sent) await takeLostAnswer(services, encounterUuid, item.sent, database)
  const stored = await read(services, encounterUuid, database)
  if (!stored) return false
  const sent = unsentPart(stored)
  const { orders, drugOrders, zanvikDiagnoses } = sent
  await eventQueue.remember(item, { sent: { orders, drugOrders, zanvikDiagnoses } })
  const { data: answer } = await http.post<EncounterTransaction>(constants.zanvikEncounterUrl, sent, { ...AS_JSON, patience: PATIENCE })
  await change(services, encounterUuid, database, current => mergeServerAnswer(current, stored, answer))
  // Without an answer now, the download brings the visit with this encounter.
  const visit = await visitOf(services, answer).catch(() => undefined)
  if (visit) await storeOf(services).insertVisitData(visit, database)
  return true
}

const read = async (services: PushServices, uuid: string, database: Database | undefined) =>
  (await storeOf(services).getEncounterByEncounterUuid(uuid, database))?.encounter

/** Changes the encounter as it is stored at that moment: a save may have come while the server was at work. */
async function change(
  services: PushServices,
  uuid: string,
  database: Database | undefined,
  next: (current: EncounterTransaction) => EncounterTransaction,
): Promise<void> {
  await services.eventQueue.betweenSaves(async () => {
    const current = await read(services, uuid, database)
    if (!current) return
    const encounter = next(current)
    await storeOf(services).insertEncounterData({ ...encounter, encounterType: encounter.encounterType ?? current.encounterType }, database)
  })
}

/** The answer to an earlier post never came, but the server may have stored what it carried, and would store the orders again. */
async function takeLostAnswer(services: PushServices, uuid: string, sent: SentOrders, database: Database | undefined): Promise<void> {
  const atServer = await readAtServer(services, uuid)
  if (atServer) await change(services, uuid, database, current => mergeLostAnswer(current, sent, atServer))
}

async function readAtServer({ constants, eventLogService }: PushServices, uuid: string): Promise<EncounterTransaction | undefined> {
  const isUnknown = (failure: unknown) => failureStatus(failure) === 404
  try {
    return (await eventLogService.getDataForUrl<EncounterTransaction>(`${constants.zanvikEncounterUrl}/${uuid}?includeAll=true`)).data
  } catch (failure) {
    if (isUnknown(failure)) return undefined
    // A server may also fail over an encounter that it doesn't know. Its plain record tells.
    if ((failureStatus(failure) ?? 0) >= 500) {
      const plain = await eventLogService.getDataForUrl(`${constants.encounterUrl}/${uuid}?v=ref`).catch(reason => reason)
      if (isUnknown(plain)) return undefined
    }
    throw failure
  }
}
