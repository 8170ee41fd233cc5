import { mergeServerAnswer, unsentPart } from '../../../domain/encounterMerge'
import { withoutOthersNotes } from '../../../domain/merge/dispositionMerge'
import {
  asPosted,
  nextOrder,
  nextPost,
  unsentDrugs,
  withDrugsAlone,
  withUnsentOrders,
} from '../../../domain/merge/drugOrderPosts'
import { arrivedOf, mergeLostAnswer } from '../../../domain/merge/lostPost'
import { mayHavePassedOver, passedOver } from '../../../domain/merge/passedOver'
import { withoutRepeats } from '../../../domain/merge/repeatedPost'
import { takesBack } from '../../../domain/merge/takenBack'
import { nameAndNumber } from '../../../domain/patient/identifierText'
import { hasIdentifier } from '../../../page/http/answers'
import { failureStatus } from '../../../page/http/http'
import type { EncounterTransaction, SentParts } from '../../../records/encounter'
import { sameRecord } from '../../../util/sameRecord'
import type { EncounterEvent, QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { findPatient, isAtServer, readAtServer } from '../atServer'
import { visitForLater } from '../visitOf'
import { DeletedAtServer } from './deletedAtServer'
import { withKnownTypes } from './knownTypes'
import { LocalEncounter } from './localEncounter'
import { askAfterPost } from './lostAnswer'
import { AS_RECORD, type PushServices } from './pushServices'

/** How the server answers to what a record holds. */
const REFUSED: readonly number[] = [400, 409, 500]

function partsOf(stored: EncounterTransaction): SentParts {
  const { orders, drugOrders, zanvikDiagnoses, observations, disposition } = unsentPart(stored)
  return { orders, drugOrders, zanvikDiagnoses, observations, disposition, newObservations: stored.newObservations }
}

/** Sends the encounters of one run. */
export class EncounterSender {
  /** The events by which this run says once more what the server has passed over. It doesn't do so for ever. */
  private readonly repetitions = new Set<number>()

  /** As the server has them, of the patients whom this run has asked for. */
  private readonly patients = new Map<string, ReturnType<typeof findPatient>>()

  constructor(private readonly services: PushServices) {}

  /** Answers false when the device has no such encounter. */
  async send(item: QueueItem, event: EncounterEvent, database: Database | undefined): Promise<boolean> {
    const local = new LocalEncounter(this.services, event.encounterUuid, database)
    const saved = await local.find()
    if (!saved) return false
    await this.followPatient(local, saved, event)
    // The server would void a form with all that colleagues have added to it.
    const posted = item.posted ?? (takesBack(saved.observations) ? {} : undefined)
    if (posted) await this.takeLostAnswer(local, posted)
    await this.postParts(item, local)
    return true
  }

  /**
   * Of a patient whom it doesn't have yet, the server would refuse a record in words that help nobody: the refusal of the
   * patient says what there is to settle. That of a deleted one it would keep where nobody looks. When it has joined her to
   * another one, her encounters went along, and so does what belongs to one of them. To whom a new one belongs only people
   * can tell.
   */
  private async followPatient(local: LocalEncounter, stored: EncounterTransaction, { dbName }: EncounterEvent) {
    const { constants, eventQueue } = this.services
    const patient = await this.findPatient(stored.patientUuid)
    const isMissing = patient === undefined && (await eventQueue.isUnsent(dbName, stored.patientUuid))
    // She may have been on her way when she was asked for ahead.
    if (isMissing && !(await isAtServer(this.services, 'patient', stored.patientUuid)))
      throw new Error('It waits until the server has its patient')
    if (!patient?.voided) return
    const patientUuid = (await readAtServer(this.services, local.uuid))?.patientUuid
    if (!patientUuid || patientUuid === stored.patientUuid)
      throw new DeletedAtServer(constants.zanvikEncounterUrl, unsentPart(stored))
    await local.change(current => ({ ...current, patientUuid }))
  }

  /** Finds out about the patient while another encounter is sent. */
  async askAhead({ encounterUuid }: EncounterEvent, database: Database): Promise<void> {
    const next = await new LocalEncounter(this.services, encounterUuid, database).find()
    if (next) await this.findPatient(next.patientUuid)
  }

  private findPatient(uuid: string): ReturnType<typeof findPatient> {
    const known = this.patients.get(uuid)
    if (known) return known
    const answer = findPatient(this.services, uuid)
    this.patients.set(uuid, answer)
    answer.catch(() => this.patients.delete(uuid))
    return answer
  }

  /** Answers the encounter as it stands then without its unsent drugs, unless anything of it is left to be said. */
  private async post(
    item: QueueItem,
    local: LocalEncounter,
    stored: EncounterTransaction,
    isRefused: boolean,
  ): Promise<EncounterTransaction | undefined> {
    const { constants, eventQueue, http } = this.services
    const sent = unsentPart(stored)
    await eventQueue.remember(item, { posted: partsOf(stored) })
    // A refusal that repeats itself is left to the error log.
    const expected = isRefused || item.tube === 'error_queue' ? REFUSED : []
    const profile = await storeOf(this.services).getPatientByUuid(stored.patientUuid, local.database)
    const about = profile && nameAndNumber(profile.patient)
    const options = { ...AS_RECORD, accepts: hasIdentifier('encounterUuid', local.uuid), about, expected }
    const record = await withKnownTypes(this.services, asPosted(sent))
    const { data } = await http.post<EncounterTransaction>(constants.zanvikEncounterUrl, record, options)

    const mayLack = mayHavePassedOver(sent.observations, data.observations)
    const whole = mayLack ? await readAtServer(this.services, sent.encounterUuid, sent.observations) : undefined
    const { unsaid, complete, fates } = whole ? passedOver(sent.observations, whole.observations) : {}
    const taken = unsaid?.length ? { ...data, observations: complete } : data
    const answer = withoutOthersNotes(withoutRepeats(taken, sent), sent)
    let said: EncounterTransaction | undefined
    await local.change(current => {
      const merged = mergeServerAnswer(current, stored, answer, fates)
      const isLatest = sameRecord(withUnsentOrders(current), withUnsentOrders(stored))
      if (answer === data && isLatest) said = withUnsentOrders(merged)
      return merged
    })
    await eventQueue.remember(item, { posted: undefined })
    if (answer !== data && !this.repetitions.has(item.id))
      this.repetitions.add((await eventQueue.addToEventQueue(item.data)).id)
    // The download that follows brings the visit, and the one that the encounter has left: the event log tells nothing of
    // them if the patient lives elsewhere.
    const inVisit = [stored, answer].filter(({ visitUuid }) => visitUuid)
    const notes = inVisit.flatMap(each => visitForLater(this.services, each))
    await storeOf(this.services).writeGroup(notes, local.database)
    return said
  }

  /**
   * Posts as much at once as the server takes. A drug order that it refuses must keep neither the rest of a consultation
   * from it nor the other drugs. Which it refuses only the server knows, so then each goes by itself, and at last what is
   * not said yet. A refused one stays to be sent, until somebody has settled it. Nor must the rest keep the drugs from it:
   * of a value beyond the limits that a hospital has set since, they go alone.
   */
  private async postParts(item: QueueItem, local: LocalEncounter, isDrugsAlone = false): Promise<void> {
    const refused: unknown[] = []
    let { settled } = item
    let refusal: unknown
    let isLast = false
    while (!isLast) {
      const whole = await local.readForPost()
      const stored = isDrugsAlone ? withDrugsAlone(whole) : whole
      const single = refusal ? nextOrder(stored, refused) : undefined
      const part = refusal ? withUnsentOrders(stored, ...(single ? [single] : [])) : nextPost(stored)
      isLast = refusal ? !single : part === stored
      const isSaid = isDrugsAlone ? unsentDrugs(part).length === 0 : sameRecord(part, settled)
      if (isLast && isSaid) break
      try {
        settled = await this.post(item, local, part, isDrugsAlone || refusal !== undefined)
      } catch (failure) {
        if (!REFUSED.includes(failureStatus(failure) ?? 0)) throw failure
        refusal ??= failure
        // A server can also fail after it has stored everything. But if only a colleague's orders are like those that were
        // refused, the disposition has not arrived.
        const posted = { ...partsOf(part), disposition: undefined }
        await this.services.eventQueue.remember(item, { posted })
        if (unsentDrugs(stored).length === 0) throw refusal
        await this.takeLostAnswer(local, posted)
        const [order, ...others] = unsentDrugs(part)
        if (!order) {
          await this.postParts(item, local, true)
          throw refusal
        }
        if (others.length === 0) refused.push(order.localUuid)
        isLast = false
      }
    }
    if (!refusal) return
    await this.services.eventQueue.remember(item, { settled })
    throw refusal
  }

  /** The server may have stored what an earlier post carried, and would store the orders and diagnoses again. */
  private async takeLostAnswer(local: LocalEncounter, posted: SentParts): Promise<void> {
    const { newObservations = [], observations = [] } = await local.read()
    const made = newObservations.filter(uuid => posted.newObservations?.includes(uuid))
    const known = [...observations, ...(posted.observations ?? [])]
    const { hasArrived, atServer } = await askAfterPost(this.services, local.uuid, known, made)
    if (!atServer) return
    await local.change(current => {
      // Only the device has named a new encounter, so if it is there, the post has arrived.
      const isThere = hasArrived ?? (current.visitUuid ? undefined : true)
      const arrived = arrivedOf(current, posted, atServer, isThere)
      return mergeLostAnswer(current, arrived, atServer)
    })
  }
}
