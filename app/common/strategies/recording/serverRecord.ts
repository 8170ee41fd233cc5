import { withKnownNotes } from '../../domain/merge/dispositionMerge'
import { everyObservation, standing } from '../../domain/merge/observationContent'
import { RepeatedObservations } from '../../domain/merge/repeatedObservations'
import { withoutRepeats } from '../../domain/merge/repeatedPost'
import { type LostTry, RepeatedSave } from '../../domain/merge/repeatedSave'
import { readAtServer } from '../../offline/sync/atServer'
import { askAfterPost } from '../../offline/sync/push/lostAnswer'
import { failureStatus, NO_ANSWER } from '../../page/http/http'
import type { EncounterDraft, EncounterTransaction } from '../../records/encounter'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { DomainServices } from '../domainServices'

export type ServerRecordServices = Pick<DomainServices, 'encounterService'> & Parameters<typeof askAfterPost>[0]

const SHORT_PATIENCE = 10_000

function isRefusal(failure: unknown): boolean {
  const status = failureStatus(failure) ?? NO_ANSWER
  return status >= 400 && status < 500
}

/**
 * The tries of one screen's record in the online client. A post that failed may have been stored all the same, so the
 * encounter has its name before the first, and is read before each further one.
 */
export class ServerRecord {
  /** What no further try could change. */
  left: Pick<RepeatedSave, 'leavesDrugChanged' | 'stopsLeftOtherwise'> | undefined
  private readonly lost: LostTry[] = []
  private readonly observations: RepeatedObservations
  private question: Promise<void> | undefined

  /** `before` is the encounter as it stood before the first try, without an identifier if there was none. */
  constructor(
    private readonly services: ServerRecordServices,
    private readonly before: Partial<EncounterTransaction>,
  ) {
    this.observations = new RepeatedObservations(before.observations)
  }

  async create(entered: EncounterDraft): Promise<EncounterTransaction> {
    const { before, lost, services } = this
    const draft = entered as EncounterTransaction
    await this.question
    const { hasArrived, atServer } = this.observations.wasTried
      ? await askAfterPost(services, draft.encounterUuid, this.observations.known, this.madeByEachTry())
      : {}
    const observations = this.observations.toPost(draft.observations ?? [], atServer?.observations)
    if (!atServer) {
      const noted = draft.disposition && withKnownNotes(draft.disposition, before.disposition)
      return this.post(draft, { ...draft, disposition: noted, observations })
    }
    const repeated = new RepeatedSave(draft, hasArrived === false ? [] : lost, before, atServer, hasArrived)
    const answer = await this.post(draft, { ...repeated.toPost(), observations })
    this.left = repeated
    return answer
  }

  /** The observations of which the server would have one, if any try had arrived. */
  private madeByEachTry(): readonly unknown[] {
    const uuidsIn = ({ observations }: Partial<EncounterTransaction>) =>
      standing(everyObservation(observations)).map(({ uuid }) => uuid)
    const known = uuidsIn(this.before)
    const [first = [], ...others] = this.lost.map(({ draft }) => uuidsIn(draft))
    return first.filter(uuid => !known.includes(uuid) && others.every(uuids => uuids.includes(uuid)))
  }

  private async post(draft: EncounterTransaction, post: EncounterDraft): Promise<EncounterTransaction> {
    try {
      const { data } = await this.services.encounterService.create(post)
      return await this.withEachOnce(data, { ...post, zanvikDiagnoses: draft.zanvikDiagnoses })
    } catch (failure) {
      // What is refused may be the browser's own repetition. Only in a new encounter is all that stands surely ours.
      if (!isRefusal(failure) || !this.before.encounterUuid) this.lost.push({ draft, post })
      if (!isRefusal(failure)) this.question = this.askAtOnce(draft)
      throw failure
    }
  }

  /** What the server has made of a corrected value can be told only until somebody else corrects it. */
  private async askAtOnce({ encounterUuid }: EncounterTransaction): Promise<void> {
    const { known } = this.observations
    const atServer = await readAtServer(this.services, encounterUuid, known, SHORT_PATIENCE).catch(() => undefined)
    if (atServer) this.observations.meet(atServer.observations)
  }

  /** Never fails: the save is stored, and a diagnosis that stays twice is listed twice and can be deleted. */
  private async withEachOnce(answer: EncounterTransaction, said: EncounterDraft) {
    const known = this.before.zanvikDiagnoses?.map(({ existingObs }) => existingObs) ?? []
    const made = answer.zanvikDiagnoses?.filter(({ existingObs }) => !known.includes(existingObs)) ?? []
    const once = withoutRepeats({ ...answer, zanvikDiagnoses: made }, said)
    const zanvikDiagnoses = once.zanvikDiagnoses?.filter(each => !made.includes(each)) ?? []
    const orders = once.orders?.filter(each => !answer.orders?.includes(each)) ?? []
    if (zanvikDiagnoses.length + orders.length === 0) return answer
    const { encounterDateTime, visitUuid } = answer
    const nothingElse = { observations: [], drugOrders: [], disposition: undefined }
    try {
      const takingBack = { ...said, ...nothingElse, encounterDateTime, visitUuid, zanvikDiagnoses, orders }
      return (await this.services.encounterService.create(takingBack)).data
    } catch (failure) {
      diagnosticLog('What was stored twice could not be taken back', failure)
      return answer
    }
  }
}
