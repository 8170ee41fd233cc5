import { mergeServerAnswer, unsentPart } from '../../../domain/encounterMerge'
import type { EncounterTransaction } from '../../../records/encounter'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { EncounterEvent, QueueItem, SentOrders } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { visitOf } from '../visitOf'
import { mergeLostAnswer, readAtServer } from './lostAnswer'
import { AS_RECORD, type PushServices } from './pushServices'
import { withoutRepeats } from './repeatedPost'

export async function sendEncounter(services: PushServices, item: QueueItem, event: EncounterEvent, database: Database | undefined): Promise<boolean> {
  const { constants, eventQueue, http } = services
  const local = new LocalEncounter(services, event.encounterUuid, database)
  if (item.posted) await takeLostAnswer(services, local, item.posted)
  const stored = await local.read()
  if (!stored) return false

  const sent = unsentPart(stored)
  const { orders, drugOrders, zanvikDiagnoses } = sent
  await eventQueue.remember(item, { posted: { orders, drugOrders, zanvikDiagnoses } })
  const { data } = await http.post<EncounterTransaction>(constants.zanvikEncounterUrl, sent, AS_RECORD)

  const answer = withoutRepeats(data, sent)
  await Promise.all([local.change(current => mergeServerAnswer(current, stored, answer)), storeVisit(services, answer, database)])
  if (answer !== data) await eventQueue.addToEventQueue(event)
  return true
}

/** The server may have stored what an earlier post carried, and would store the orders and diagnoses again. */
async function takeLostAnswer(services: PushServices, local: LocalEncounter, posted: SentOrders): Promise<void> {
  const atServer = await readAtServer(services, local.uuid)
  if (atServer) await local.change(current => mergeLostAnswer(current, posted, withoutRepeats(atServer, posted)))
}

/** The encounter has arrived whatever becomes of this: the next download brings it again, with its visit. */
async function storeVisit(services: PushServices, encounter: EncounterTransaction, database: Database | undefined): Promise<void> {
  try {
    const visit = await visitOf(services, encounter)
    if (visit) await storeOf(services).insertVisitData(visit, database)
  } catch (failure) {
    diagnosticLog('The visit of a sent encounter could not be stored', failure)
  }
}

/** The device's copy of the encounter that is being sent. */
class LocalEncounter {
  constructor(
    private readonly services: PushServices,
    readonly uuid: string,
    private readonly database: Database | undefined,
  ) {}

  async read(): Promise<EncounterTransaction | undefined> {
    return (await storeOf(this.services).getEncounterByEncounterUuid(this.uuid, this.database))?.encounter
  }

  /** Changes it as it is stored at that moment: a save may have come while the server was at work. */
  change(merge: (current: EncounterTransaction) => EncounterTransaction): Promise<void> {
    return this.services.eventQueue.betweenSaves(async () => {
      const current = await this.read()
      if (current) await this.replace(current, merge(current))
    })
  }

  /** Of a record that the store refuses it must still take the server's identifiers, or the orders would be sent again. */
  private async replace(current: EncounterTransaction, next: EncounterTransaction): Promise<void> {
    const store = storeOf(this.services)
    try {
      await store.insertEncounterData(next, this.database)
    } catch (failure) {
      // Not an answer about this encounter at all, such as the page of a proxy.
      if (next.encounterUuid !== this.uuid) throw failure
      diagnosticLog('The answer to an encounter could not be stored whole', failure)
      const { visitUuid, orders, drugOrders, zanvikDiagnoses } = next
      await store.insertEncounterData({ ...current, visitUuid, orders, drugOrders, zanvikDiagnoses }, this.database)
    }
  }
}
