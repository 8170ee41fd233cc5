import { mergeServerAnswer, unsentPart } from '../../../domain/encounterMerge'
import type { EncounterTransaction } from '../../../records/encounter'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { EncounterEvent, QueueItem, SentOrders } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { visitOf } from '../visitOf'
import { LocalEncounter } from './localEncounter'
import { mergeLostAnswer, readAtServer } from './lostAnswer'
import { AS_RECORD, type PushServices } from './pushServices'
import { withoutRepeats } from './repeatedPost'

/** Sends the encounters of one run. */
export class EncounterSender {
  /**
   * The visit of one encounter is fetched while the next is posted: on a slow connection that halves the time of a run.
   */
  visitStored: Promise<void> = Promise.resolve()

  constructor(private readonly services: PushServices) {}

  async send(item: QueueItem, event: EncounterEvent, database: Database | undefined): Promise<boolean> {
    const { constants, eventQueue, http } = this.services
    const local = new LocalEncounter(this.services, event.encounterUuid, database)
    if (item.posted) await this.takeLostAnswer(local, item.posted)
    const stored = await local.read()
    if (!stored) return false

    const sent = unsentPart(stored)
    const { orders, drugOrders, zanvikDiagnoses } = sent
    await eventQueue.remember(item, { posted: { orders, drugOrders, zanvikDiagnoses } })
    const { data } = await http.post<EncounterTransaction>(constants.zanvikEncounterUrl, sent, AS_RECORD)

    const answer = withoutRepeats(data, sent)
    await local.change(current => mergeServerAnswer(current, stored, answer))
    if (answer !== data) await eventQueue.addToEventQueue(event)
    await this.visitStored
    this.visitStored = this.storeVisit(answer, database)
    return true
  }

  /** The server may have stored what an earlier post carried, and would store the orders and diagnoses again. */
  private async takeLostAnswer(local: LocalEncounter, posted: SentOrders): Promise<void> {
    const atServer = await readAtServer(this.services, local.uuid)
    if (atServer) await local.change(current => mergeLostAnswer(current, posted, withoutRepeats(atServer, posted)))
  }

  /** The encounter has arrived whatever becomes of this: the next download brings it again, with its visit. */
  private async storeVisit(encounter: EncounterTransaction, database: Database | undefined): Promise<void> {
    try {
      const visit = await visitOf(this.services, encounter)
      if (visit) await storeOf(this.services).insertVisitData(visit, database)
    } catch (failure) {
      diagnosticLog('The visit of a sent encounter could not be stored', failure)
    }
  }
}
