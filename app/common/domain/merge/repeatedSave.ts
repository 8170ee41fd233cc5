import type { NamedRecord } from '../../records/common'
import type { DrugOrderRecord, EncounterDraft, EncounterTransaction, SentParts } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { recordText, sameRecord } from '../../util/sameRecord'
import { standingOrderOf } from '../encounterLists'
import { unsentPart } from '../encounterMerge'
import { DrugCourses } from './drugCourses'
import { changedBy, isStop } from './drugOrderChanges'
import { layDrugOrders, stopsFor } from './drugOrderMerge'
import { arrivedOf, mergeLostAnswer } from './lostPost'

export const dayOfStop = ({ scheduledDate, dateActivated }: DrugOrderRecord) =>
  DateUtil.formatDateWithoutTime((scheduledDate ?? dateActivated) as DateValue)

const termsOf = (stop: DrugOrderRecord) => [
  dayOfStop(stop),
  (stop.orderReasonConcept as NamedRecord | null | undefined)?.uuid ?? null,
  stop.orderReasonText || null,
]

const entriesOf = ({ disposition, orders = [], zanvikDiagnoses = [] }: SentParts) =>
  [disposition, ...orders, ...zanvikDiagnoses].map(recordText)

/** A try whose answer never came. */
export interface LostTry {
  /** All that the screen had to say of the encounter as it had loaded it. */
  readonly draft: EncounterTransaction
  /** What was left of that to be posted. */
  readonly post: EncounterDraft
}

/**
 * A save that is tried again although the server may have stored an earlier try. What has arrived is not said twice, and
 * what has been corrected or removed on the screen since is corrected or taken back.
 */
export class RepeatedSave {
  private readonly courses: DrugCourses

  constructor(
    private readonly draft: EncounterTransaction,
    private readonly lost: readonly LostTry[],
    private readonly loaded: Partial<EncounterTransaction>,
    private readonly atServer: EncounterTransaction,
    private readonly hasArrived: boolean | undefined,
  ) {
    this.courses = new DrugCourses(atServer.encounterDateTime)
  }

  /** The observations stay as the draft has them. */
  toPost(): EncounterDraft {
    const { atServer, draft, hasArrived, loaded } = this
    const { encounterDateTime, visitUuid } = atServer
    const said = this.lost.map(each => new Set(entriesOf(each.draft)))
    const isCertain = (entry: object) => Boolean(hasArrived) && said.every(each => each.has(recordText(entry)))
    const posted = {
      orders: this.lostOf(({ orders }) => orders),
      zanvikDiagnoses: this.lostOf(({ zanvikDiagnoses }) => zanvikDiagnoses),
      disposition: this.lost.at(-1)?.draft.disposition,
    }
    const arrived = arrivedOf(loaded, posted, atServer, isCertain)
    const apart = { observations: [], drugOrders: [] }
    const current = { ...draft, ...apart, orders: this.testOrders(arrived), disposition: this.disposition() }
    const merged = mergeLostAnswer(current, { ...arrived, drugOrders: [] }, { ...atServer, ...apart })
    return unsentPart({ ...merged, drugOrders: this.drugOrders(), encounterDateTime, visitUuid })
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

  private lostOf<T>(listOf: (save: EncounterTransaction) => readonly T[] | undefined): T[] {
    return this.lost.flatMap(({ draft }) => listOf(draft) ?? [])
  }

  /** A test that the screen no longer names is to stand as it was loaded. */
  private testOrders(arrived: SentParts) {
    const { orders = [] } = this.draft
    const undone = arrived.orders?.filter(old => !orders.some(({ concept }) => concept.uuid === old.concept.uuid))
    const loaded = undone?.flatMap(old => standingOrderOf(this.loaded.orders ?? [], old) ?? []) ?? []
    return [
      ...loaded.map(({ concept, commentToFulfiller, urgency }) => ({ concept, commentToFulfiller, urgency })),
      ...orders,
    ]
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

  /** The same for where the patient goes next, and for the note that goes with it. */
  private disposition(): EncounterTransaction['disposition'] {
    const [{ disposition }, stored] = [this.draft, this.atServer.disposition]
    const posted = this.lost.map(({ draft }) => draft.disposition).filter(each => each && each.code === stored?.code)
    if (!stored || posted.length === 0) return disposition
    if (!disposition) return { ...stored, voided: true }
    if (disposition.additionalObs?.length || !posted.some(each => each?.additionalObs?.length)) return disposition
    return { ...disposition, additionalObs: stored.additionalObs?.map(note => ({ ...note, voided: true })) }
  }
}
