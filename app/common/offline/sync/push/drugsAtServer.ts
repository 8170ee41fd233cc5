import { isGivenMeanwhile, leftToDevice } from '../../../domain/merge/drugs/givenMeanwhile'
import { isList } from '../../../page/http/answers'
import { HttpFailure } from '../../../page/http/http'
import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { PATIENCE } from '../download'
import { dayAtServer } from './dayAtServer'
import type { LocalEncounter } from './localEncounter'
import type { PushServices } from './pushServices'

/** Somebody else has given or changed the drug since the day of an order, which the server would take nevertheless. */
export class GivenMeanwhile extends HttpFailure {
  constructor(url: string, unsent: unknown) {
    super(409, '[Order.cannot.have.more.than.one]', url, unsent)
  }
}

/** What the patients of one run take, as the server has it. */
export class DrugsAtServer {
  private readonly active = new Map<string, Promise<readonly DrugOrderRecord[]>>()

  constructor(private readonly services: PushServices) {}

  /** Fails with `GivenMeanwhile` for a post that would have the patient take a drug twice at a time. */
  async check(post: EncounterTransaction, local: LocalEncounter): Promise<void> {
    const today = dayAtServer(this.services)
    if (leftToDevice(post, today).length === 0) return
    const [active, encounters] = [await this.of(post.patientUuid), await local.ofSamePatient()]
    if (isGivenMeanwhile(post, encounters, active, today))
      throw new GivenMeanwhile(this.services.constants.zanvikEncounterUrl, post)
  }

  /** Asks for what `check` will need while another encounter is sent. */
  async askAhead(next: EncounterTransaction, dbName: string): Promise<void> {
    if (leftToDevice(next, dayAtServer(this.services)).length === 0) return
    // The server may not have heard of her yet.
    if (await this.services.eventQueue.isUnsent(dbName, next.patientUuid)) return
    await this.of(next.patientUuid)
  }

  /**
   * What a post has given, revised or stopped is asked for anew. So it is after a failure: the server may have stored it.
   */
  forgetChanged({ drugOrders = [], patientUuid }: EncounterTransaction): void {
    if (drugOrders.length > 0) this.active.delete(patientUuid)
  }

  private of(patientUuid: string) {
    const known = this.active.get(patientUuid)
    if (known) return known
    const { constants, http } = this.services
    const options = { params: { patientUuid }, fresh: true, patience: PATIENCE, accepts: isList }
    const answer = http
      .get<readonly DrugOrderRecord[]>(`${constants.zanvikDrugOrderUrl}/active`, options)
      .then(({ data }) => data)
    this.active.set(patientUuid, answer)
    answer.catch(() => this.active.delete(patientUuid))
    return answer
  }
}
