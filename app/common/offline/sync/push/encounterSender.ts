import { unsentPart } from '../../../domain/encounterMerge'
import { takesBack } from '../../../domain/merge/observations/takenBack'
import type { EncounterTransaction } from '../../../records/encounter'
import type { EncounterEvent, QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { findPatient, isAtServer, readAtServer } from '../atServer'
import { DeletedAtServer } from './deletedAtServer'
import { DrugsAtServer } from './drugsAtServer'
import { EncounterPosts } from './encounterPosts'
import { LocalEncounter } from './localEncounter'
import type { PushServices } from './pushServices'

/** Sends the encounters of one run. */
export class EncounterSender {
  /** The events by which this run says once more what the server has passed over. It doesn't do so for ever. */
  private readonly repetitions = new Set<number>()

  /** As the server has them, of the patients whom this run has asked for. */
  private readonly patients = new Map<string, ReturnType<typeof findPatient>>()

  private readonly drugs: DrugsAtServer

  constructor(private readonly services: PushServices) {
    this.drugs = new DrugsAtServer(services)
  }

  /** Answers false when the device has no such encounter. */
  async send(item: QueueItem, event: EncounterEvent, database: Database | undefined): Promise<boolean> {
    const local = new LocalEncounter(this.services, event.encounterUuid, database)
    const saved = await local.find()
    if (!saved) return false
    await this.followPatient(local, saved, event)
    // The server would void a form with all that colleagues have added to it. And of an encounter that waits for a refused
    // drug no download brings what they have corrected.
    const posted = item.posted ?? (takesBack(saved.observations) || item.taken ? {} : undefined)
    await new EncounterPosts(this.services, item, local, posted, this.repetitions, this.drugs).send()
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

  /** Finds out about the patient, and what she takes, while another encounter is sent. */
  async askAhead({ dbName, encounterUuid }: EncounterEvent, database: Database): Promise<void> {
    const next = await new LocalEncounter(this.services, encounterUuid, database).find()
    if (next) await Promise.all([this.findPatient(next.patientUuid), this.drugs.askAhead(next, dbName)])
  }

  private findPatient(uuid: string): ReturnType<typeof findPatient> {
    const known = this.patients.get(uuid)
    if (known) return known
    const answer = findPatient(this.services, uuid)
    this.patients.set(uuid, answer)
    answer.catch(() => this.patients.delete(uuid))
    return answer
  }
}
