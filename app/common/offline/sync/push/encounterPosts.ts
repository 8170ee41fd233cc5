import { mergeServerAnswer, unsentPart } from '../../../domain/encounterMerge'
import { withPostedDisposition } from '../../../domain/merge/disposition'
import {
  asPosted,
  nextOrder,
  nextPost,
  unsentDrugs,
  withDrugsAlone,
  withUnsentOrders,
} from '../../../domain/merge/drugs/drugOrderPosts'
import { behindUnsentOf } from '../../../domain/merge/drugs/presentTimes'
import { mayHavePassedOver, passedOver } from '../../../domain/merge/observations/passedOver'
import { arrivedOf, mergeLostAnswer } from '../../../domain/merge/repeats/lostPost'
import { withoutRepeats } from '../../../domain/merge/repeats/repeatedPost'
import { hasMoreThanDrugs } from '../../../domain/parallelEncounters'
import { nameAndNumber } from '../../../domain/patient/identifierText'
import { hasIdentifier } from '../../../page/http/answers'
import { failureStatus } from '../../../page/http/http'
import type { DrugOrderRecord, EncounterTransaction, PostedParts } from '../../../records/encounter'
import { sameRecord } from '../../../util/sameRecord'
import type { QueueItem } from '../../queue/pushEvent'
import { storeOf } from '../../store/storeOf'
import { readAtServer } from '../atServer'
import { visitForLater } from '../visitOf'
import { inVisitOfItsTime } from '../visitOfItsTime'
import { REFUSED } from './consequences'
import type { DrugsAtServer } from './drugsAtServer'
import { withKnownTypes } from './knownTypes'
import type { LocalEncounter } from './localEncounter'
import { askAfterPost } from './lostAnswer'
import { AS_RECORD, type PushServices } from './pushServices'

function partsOf(stored: EncounterTransaction): PostedParts {
  const { orders, drugOrders, zanvikDiagnoses, observations, disposition } = unsentPart(stored)
  return { orders, drugOrders, zanvikDiagnoses, observations, disposition, newObservations: stored.newObservations }
}

/** The posts by which one run sends one encounter: a single one, unless the server refuses something of it. */
export class EncounterPosts {
  /** All but the unsent drugs, as it was when the server had taken it. */
  private taken: EncounterTransaction | undefined
  private refusal: unknown
  /** The drug orders that the server has refused by themselves. */
  private readonly refusedDrugs: DrugOrderRecord[] = []
  private hasHeldBack = false

  /** @param failed What an earlier post has carried whose answer was no success. The server may have stored it. */
  constructor(
    private readonly services: PushServices,
    private readonly item: QueueItem,
    private readonly local: LocalEncounter,
    private failed: PostedParts | undefined,
    private readonly repetitions: Set<number>,
    private readonly drugs: DrugsAtServer,
  ) {
    this.taken = item.taken
  }

  /** Fails with the server's first refusal, once it has all that it takes. The rest waits until somebody has settled it. */
  async send(): Promise<void> {
    if ((await this.postTogether()) || (await this.postApart())) return this.hasHeldBack ? this.repeat() : undefined
    await this.services.eventQueue.remember(this.item, { taken: this.taken })
    throw this.refusal
  }

  private async postTogether(): Promise<boolean> {
    let [whole, next]: EncounterTransaction[] = []
    do {
      whole = await this.read()
      next = nextPost(whole)
      if (!(await this.isTaken(next))) return false
    } while (next !== whole)
    return true
  }

  /**
   * Which part it refuses only the server knows. So the drugs go one by one, and all the rest without them, if there is
   * any. Answers whether it has taken everything then.
   */
  private async postApart(): Promise<boolean> {
    const refused = unsentDrugs(await this.local.read())
    if (refused.length === 0) return false
    const whole = await this.read()
    const rest = withUnsentOrders(whole)
    const isRestTaken = !hasMoreThanDrugs(rest) || (await this.isTaken(rest))
    // A single one has been refused already, unless it has another time since.
    const isSingle = refused.length === 1 && sameRecord(refused, unsentDrugs(whole))
    const tried = isRestTaken && isSingle ? [...refused] : []
    this.refusedDrugs.push(...tried)
    for (;;) {
      const drugs = withDrugsAlone(await this.read())
      const order = nextOrder(drugs, tried)
      if (!order) return isRestTaken && unsentDrugs(drugs).length === 0
      tried.push(order)
      if (!(await this.isTaken(withUnsentOrders(drugs, order)))) this.refusedDrugs.push(order)
    }
  }

  private get isAfterRefusal(): boolean {
    return Boolean(this.refusal) || this.item.tube === 'error_queue'
  }

  /** The encounter as it is to be sent now, with whatever the server has stored of a post that failed. */
  private async read(): Promise<EncounterTransaction> {
    const { failed } = this
    this.failed = undefined
    if (failed) await this.takeLostAnswer(failed)
    const refused = this.refusedDrugs.map(({ localUuid }) => localUuid)
    return this.withoutHeldBack(await this.local.readForPost(refused, this.isAfterRefusal))
  }

  /** A refill goes after the order before it, which may lie in an encounter that this run sends later. */
  private async withoutHeldBack(stored: EncounterTransaction): Promise<EncounterTransaction> {
    const unsent = unsentDrugs(stored)
    if (this.repetitions.has(this.item.id) || !unsent.some(({ follows }) => follows)) return stored
    const heldBack = behindUnsentOf(await this.local.ofSamePatient(), stored)
    if (heldBack.length === 0) return stored
    this.hasHeldBack = true
    return withUnsentOrders(stored, ...unsent.filter(order => !heldBack.includes(order)))
  }

  /** Sends the encounter once more at the end of this run. */
  private async repeat(): Promise<void> {
    this.repetitions.add((await this.services.eventQueue.addToEventQueue(this.item.data)).id)
  }

  /** Whether the server has this part now. Any other failure than a refusal is passed on. */
  private async isTaken(part: EncounterTransaction): Promise<boolean> {
    if (sameRecord(part, this.taken)) return true
    try {
      await this.post(part)
      return true
    } catch (failure) {
      if (!REFUSED.includes(failureStatus(failure) ?? 0)) throw failure
      this.refusal ??= failure
      // If only a colleague's orders are like those that were refused, the disposition has not arrived.
      this.failed = { ...partsOf(part), disposition: undefined }
      await this.services.eventQueue.remember(this.item, { posted: this.failed })
      return false
    }
  }

  private async post(part: EncounterTransaction): Promise<void> {
    const { drugs, item, local, services } = this
    const { constants, eventQueue, http } = services
    const sent = unsentPart(part)
    await drugs.check(part, local)
    await eventQueue.remember(item, { posted: partsOf(part) })
    // A refusal that repeats itself is left to the error log.
    const expected = this.isAfterRefusal ? REFUSED : []
    const profile = await storeOf(services).getPatientByUuid(part.patientUuid, local.database)
    const about = profile && nameAndNumber(profile.patient)
    const record = await withKnownTypes(services, asPosted(sent))
    const amended = () => inVisitOfItsTime(services, record)
    const options = { ...AS_RECORD, accepts: hasIdentifier('encounterUuid', local.uuid), about, amended, expected }
    const { data } = await http
      .post<EncounterTransaction>(constants.zanvikEncounterUrl, record, options)
      .finally(() => drugs.forgetChanged(sent))

    const mayLack = mayHavePassedOver(sent.observations, data.observations)
    const whole = mayLack ? await readAtServer(services, sent.encounterUuid, sent.observations) : undefined
    const { unsaid, complete, fates } = whole ? passedOver(sent.observations, whole.observations) : {}
    const taken = unsaid?.length ? { ...data, observations: complete } : data
    const once = withoutRepeats(taken, sent)
    const answer = withPostedDisposition(once, sent)
    await local.change(current => {
      const merged = mergeServerAnswer(current, part, answer, fates)
      const isSaid = [part, this.taken].some(
        said => said && sameRecord(withUnsentOrders(said), withUnsentOrders(current)),
      )
      this.taken = answer === data && isSaid ? withUnsentOrders(merged) : undefined
      return merged
    })
    await eventQueue.remember(item, { posted: undefined })
    // What the server has twice must be taken back, also if a save has used the event of a repetition.
    if (once !== taken || (answer !== data && !this.repetitions.has(item.id))) await this.repeat()
    // The download that follows brings the visit, and the one that the encounter has left: the event log tells nothing of
    // them if the patient lives elsewhere.
    const inVisit = [part, answer].filter(({ visitUuid }) => visitUuid)
    const notes = inVisit.flatMap(each => visitForLater(services, each))
    await storeOf(services).writeGroup(notes, local.database)
  }

  /** The server may have stored what an earlier post carried, and would store the orders and diagnoses again. */
  private async takeLostAnswer(posted: PostedParts): Promise<void> {
    const { local, services } = this
    const { newObservations = [], observations = [] } = await local.read()
    const made = newObservations.filter(uuid => posted.newObservations?.includes(uuid))
    const known = [...observations, ...(posted.observations ?? [])]
    const { hasArrived, atServer } = await askAfterPost(services, local.uuid, known, made)
    if (!atServer) return
    await local.change(current => {
      // Only the device has named a new encounter, so if it is there, the post has arrived.
      const isThere = hasArrived ?? (current.visitUuid ? undefined : true)
      const arrived = arrivedOf(current, posted, atServer, isThere)
      return mergeLostAnswer(current, arrived, atServer)
    })
    // By now the device has other names for some of it, and a colleague may change those before the next run.
    await services.eventQueue.remember(this.item, { posted: undefined })
  }
}
