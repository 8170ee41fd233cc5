import { diagnosesToPost } from '../../domain/merge/diagnoses'
import { layDisposition } from '../../domain/merge/disposition'
import { everyObservation, standing } from '../../domain/merge/observations/observationContent'
import { RepeatedObservations } from '../../domain/merge/observations/repeatedObservations'
import { type LostTry, RepeatedSave } from '../../domain/merge/repeats/repeatedSave'
import { readAtServer } from '../../offline/sync/atServer'
import { askAfterPost } from '../../offline/sync/push/lostAnswer'
import { failureStatus, NO_ANSWER } from '../../page/http/http'
import type { EncounterDraft, EncounterTransaction } from '../../records/encounter'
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
      const noted = draft.disposition && layDisposition(before.disposition, draft.disposition)
      const zanvikDiagnoses = await this.diagnosesOver(draft)
      return this.post(draft, { ...draft, disposition: noted, observations, zanvikDiagnoses })
    }
    const repeated = new RepeatedSave(draft, hasArrived === false ? [] : lost, before, atServer, hasArrived)
    const answer = await this.post(draft, { ...repeated.toPost(), observations })
    this.left = repeated
    return answer
  }

  /** Another window may have changed or entered the same since the screen was opened. */
  private async diagnosesOver({ encounterUuid, zanvikDiagnoses }: EncounterTransaction) {
    const { before, services } = this
    if (!before.encounterUuid || !zanvikDiagnoses?.length) return zanvikDiagnoses
    // A server that doesn't tell may take them all the same.
    const atServer = await readAtServer(services, encounterUuid, undefined, SHORT_PATIENCE).catch(() => undefined)
    return atServer
      ? diagnosesToPost(zanvikDiagnoses, before.zanvikDiagnoses, atServer.zanvikDiagnoses)
      : zanvikDiagnoses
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
      return (await this.services.encounterService.create(post)).data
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
}
