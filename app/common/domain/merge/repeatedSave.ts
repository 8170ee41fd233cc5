import type { NamedRecord } from '../../records/common'
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterDraft,
  EncounterTransaction,
  TestOrderRecord,
} from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { sameRecord } from '../../util/sameRecord'
import { answerOf, layTestOrder, standingOrderOf, withdrawalOf } from '../encounterLists'
import { unsentPart } from '../encounterMerge'
import { withKnownNotes } from './dispositionMerge'
import { DrugCourses } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'
import { layDrugOrders, stopsFor } from './drugOrderMerge'
import { everyObservation, type Observations, standing } from './observationContent'

type Save = Pick<EncounterTransaction, 'zanvikDiagnoses' | 'orders' | 'drugOrders' | 'disposition'>

/** A try whose answer never came. */
export interface LostTry {
  /** All that the screen had to say of the encounter as it had loaded it. */
  readonly draft: Save & Pick<EncounterDraft, 'observations'>
  /** What was left of that to be posted. */
  readonly post: Save
}

export const dayOfStop = ({ scheduledDate, dateActivated }: DrugOrderRecord) =>
  DateUtil.formatDateWithoutTime((scheduledDate ?? dateActivated) as DateValue)

/**
 * Whether one of the tries has surely been stored: only they name the new encounter or a new observation. What else they
 * carry may just as well be a colleague's, who has made the same diagnosis or ordered the same test. So may what they
 * have posted, which bears the identifiers that her corrections have given it.
 */
function hasArrived(
  lost: readonly LostTry[],
  { encounterUuid, observations }: Partial<EncounterTransaction>,
  atServer: EncounterTransaction,
): boolean {
  const uuidsIn = (list: Observations | null = []) => everyObservation(list ?? []).flatMap(({ uuid }) => uuid || [])
  const [before, now] = [new Set(uuidsIn(observations)), new Set(uuidsIn(atServer.observations))]
  const entered = lost.flatMap(({ draft }) => uuidsIn(draft.observations))
  return !encounterUuid || entered.some(uuid => now.has(uuid) && !before.has(uuid))
}

/** A save without the diagnoses, tests and disposition that all `saves` have alike. */
function withoutAgreed<T extends Save>(save: T, saves: readonly Save[]): T {
  const { disposition, orders, zanvikDiagnoses } = save
  const isIn = <E>(list: readonly E[] | undefined, entry: E) => list?.some(other => sameRecord(other, entry))
  return {
    ...save,
    zanvikDiagnoses: zanvikDiagnoses?.filter(entry => !saves.every(other => isIn(other.zanvikDiagnoses, entry))),
    orders: orders?.filter(entry => !saves.every(other => isIn(other.orders, entry))),
    disposition: saves.every(other => sameRecord(other.disposition, disposition)) ? undefined : disposition,
  }
}

const termsOf = (stop: DrugOrderRecord) => [
  dayOfStop(stop),
  (stop.orderReasonConcept as NamedRecord | null | undefined)?.uuid ?? null,
  stop.orderReasonText || null,
]

/**
 * A save that is tried again although the server may have stored an earlier try. What has arrived is not said twice,
 * and what has been corrected or removed on the screen since is corrected or taken back.
 */
export class RepeatedSave {
  private readonly courses: DrugCourses
  private readonly draft: EncounterDraft & Save
  private readonly lost: readonly LostTry[]

  constructor(
    draft: EncounterDraft & Save,
    lost: readonly LostTry[],
    private readonly loaded: Partial<EncounterTransaction>,
    private readonly atServer: EncounterTransaction,
  ) {
    this.courses = new DrugCourses(atServer.encounterDateTime)
    // What a stored try has said already is a colleague's to change.
    const saves = hasArrived(lost, loaded, atServer) ? [draft, ...lost.map(each => each.draft)] : []
    const unsaid = <T extends Save>(save: T) => (saves.length > 0 ? withoutAgreed(save, saves) : save)
    this.draft = unsaid(draft)
    this.lost = lost.map(each => ({ ...each, draft: unsaid(each.draft) }))
  }

  /** The observations stay as the draft has them. */
  toPost(): EncounterDraft {
    const { encounterDateTime, encounterUuid, visitUuid } = this.atServer
    return unsentPart({
      ...(this.draft as EncounterTransaction),
      encounterDateTime,
      encounterUuid,
      visitUuid,
      zanvikDiagnoses: this.diagnoses(),
      orders: this.testOrders(),
      drugOrders: this.drugOrders(),
      disposition: this.disposition(),
    })
  }

  /** A drug was revised or stopped, and the screen no longer says so: no save can bring the earlier order back. */
  get leavesDrugChanged(): boolean {
    const named = this.draft.drugOrders?.map(changedBy) ?? []
    const undone = this.lostOf(({ drugOrders }) => drugOrders).flatMap(entry => changedBy(entry) ?? [])
    return this.arrivedDrugOrders().some(
      order => undone.includes(changedBy(order) ?? '') && !named.includes(changedBy(order)),
    )
  }

  /** The stops that have arrived with another day or reason than the screen has now: no save can change a stop. */
  get stopsLeftOtherwise(): DrugOrderRecord[] {
    const asked = this.draft.drugOrders?.filter(isStop) ?? []
    return this.arrivedDrugOrders()
      .filter(isStop)
      .filter(stop =>
        asked.some(entry => changedBy(entry) === changedBy(stop) && !sameRecord(termsOf(entry), termsOf(stop))),
      )
  }

  private lostOf<T>(listOf: (save: Save) => readonly T[] | undefined): T[] {
    return this.lost.flatMap(({ draft }) => listOf(draft) ?? [])
  }

  private diagnoses(): DiagnosisRecord[] {
    const entries = this.draft.zanvikDiagnoses ?? []
    const known = [...(this.loaded.zanvikDiagnoses ?? []), ...entries].map(({ existingObs }) => existingObs)
    const arrived = (this.atServer.zanvikDiagnoses ?? []).filter(
      each => !each.voided && !known.includes(each.existingObs),
    )
    const made = entries.map(entry => {
      const place = entry.existingObs ? -1 : arrived.findIndex(each => answerOf(each) === answerOf(entry))
      if (place < 0) return entry
      const { certainty, comments, diagnosisStatusConcept, order } = entry
      return {
        ...arrived.splice(place, 1)[0],
        certainty,
        comments,
        diagnosisStatusConcept,
        order,
        diagnosisDateTime: null,
      }
    })
    const posted = this.lostOf(({ zanvikDiagnoses }) => zanvikDiagnoses).map(answerOf)
    const removed = arrived.filter(each => posted.includes(answerOf(each)))
    return [...made, ...removed.map(each => ({ ...each, voided: true, diagnosisDateTime: null }))]
  }

  /** A test that the screen no longer names is to stand as it was loaded. */
  private testOrders(): readonly TestOrderRecord[] {
    const entries = this.draft.orders ?? []
    const undone = this.lostOf(({ orders }) => orders)
      .filter(old => !entries.some(({ concept }) => concept.uuid === old.concept.uuid))
      .map(old => {
        const loaded = standingOrderOf(this.loaded.orders ?? [], old)
        if (!loaded) return withdrawalOf(old)
        return { concept: loaded.concept, commentToFulfiller: loaded.commentToFulfiller, urgency: loaded.urgency }
      })
    return [...undone, ...entries].reduce<readonly TestOrderRecord[]>(layTestOrder, this.atServer.orders ?? [])
  }

  private drugOrders(): readonly DrugOrderRecord[] {
    const entries = this.draft.drugOrders ?? []
    const isCorrected = (lost: DrugOrderRecord) =>
      entries.some(entry => !isStop(entry) && !changedBy(entry) && this.courses.areOneCourse(lost, entry))
    const removed = this.lostOf(({ drugOrders }) => drugOrders).filter(lost => !isCorrected(lost))
    return layDrugOrders(this.arrivedDrugOrders(), [...stopsFor(removed), ...entries], this.courses)
  }

  /** Only what this screen has asked for: what another has prescribed in the encounter is not its to revise or stop. */
  private arrivedDrugOrders(): DrugOrderRecord[] {
    const known = this.loaded.drugOrders?.map(({ uuid }) => uuid) ?? []
    const asked = [...this.lost.map(({ post }) => post), this.draft].flatMap(({ drugOrders }) => drugOrders ?? [])
    const isAnswerTo = (order: DrugOrderRecord, entry: DrugOrderRecord) =>
      changedBy(order) === changedBy(entry) && (isStop(entry) ? isStop(order) : this.courses.isRepeatedBy(order, entry))
    return (this.atServer.drugOrders ?? []).filter(
      order => !known.includes(order.uuid) && asked.some(entry => isAnswerTo(order, entry)),
    )
  }

  private disposition(): Save['disposition'] {
    const [{ disposition }, stored] = [this.draft, this.atServer.disposition]
    if (!stored) return disposition
    const wasPosted = this.lost.some(({ draft }) => draft.disposition)
    if (!disposition) return wasPosted ? { ...stored, voided: true } : disposition
    if (disposition.additionalObs?.length || !wasPosted) return withKnownNotes(disposition, stored)
    return { ...disposition, additionalObs: standing(stored.additionalObs).map(note => ({ ...note, voided: true })) }
  }
}
