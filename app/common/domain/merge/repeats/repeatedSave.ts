import type { NamedRecord } from '../../../records/common'
import type {
  DrugOrderRecord,
  EncounterDraft,
  EncounterTransaction,
  PostedParts,
  TestOrderRecord,
} from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { sameRecord } from '../../../util/sameRecord'
import { unsentPart } from '../../encounterMerge'
import { dispositionOfNextTry } from '../disposition'
import { DrugCourses } from '../drugs/drugCourses'
import { changedBy, isStop } from '../drugs/drugOrderChanges'
import { postedAtOnce } from '../drugs/drugOrderPosts'
import { testsOfNextTry } from '../testOrders'
import { arrivedOf, mergeLostAnswer } from './lostPost'

export const dayOfStop = ({ scheduledDate, dateActivated }: DrugOrderRecord) =>
  DateUtil.formatDateWithoutTime((scheduledDate ?? dateActivated) as DateValue)

const termsOf = (stop: DrugOrderRecord) => [
  dayOfStop(stop),
  (stop.orderReasonConcept as NamedRecord | null | undefined)?.uuid ?? null,
  stop.orderReasonText || null,
]

/** A try whose answer never came: all that the screen had to say of the encounter, and what was left of that to post. */
export interface LostTry {
  readonly draft: EncounterTransaction
  readonly post: EncounterDraft
}

/**
 * The drug orders as the server has them, but for those that a later try has `changed`: what was revised stands as if it
 * had been asked for at once, and what was taken back as if it had never been.
 */
function drugsAskedAtOnce(atServer: readonly DrugOrderRecord[], changed: readonly unknown[]) {
  const orders: DrugOrderRecord[] = []
  for (const order of atServer) {
    const isOwn = changed.includes(changedBy(order))
    const place = isOwn ? orders.findIndex(({ uuid }) => uuid === changedBy(order)) : -1
    const { action, previousOrderUuid } = orders[place] ?? order
    if (place < 0) orders.push(order)
    else orders.splice(place, 1, ...(isStop(order) ? [] : [{ ...order, action, previousOrderUuid }]))
  }
  return orders
}

/** The encounter as the server would have it, had the tries been one. `loaded` is how it was before them. */
function askedAtOnce(
  read: EncounterTransaction,
  tries: readonly LostTry[],
  loaded: Partial<EncounterTransaction>,
): EncounterTransaction {
  const known = loaded.drugOrders?.map(({ uuid }) => uuid) ?? []
  const changed = tries.flatMap(({ post }) => post.drugOrders?.map(changedBy) ?? [])
  const ownChanged = changed.filter(uuid => uuid && !known.includes(uuid))
  // One that a try has taken back is ordered again when the screen names it again.
  const isNamedByAll = ({ concept }: TestOrderRecord) =>
    tries.every(({ draft }) => draft.orders?.some(each => each.concept.uuid === concept.uuid))
  const orders = read.orders?.filter(order => !order.dateStopped || isNamedByAll(order))
  return { ...read, orders, drugOrders: drugsAskedAtOnce(read.drugOrders ?? [], ownChanged) }
}

/**
 * A save that is tried again although the server may have stored an earlier try. What has arrived is not said twice, and
 * what has been corrected or removed on the screen since is corrected or taken back.
 */
export class RepeatedSave {
  private readonly arrived: PostedParts
  private readonly drugOrders: readonly DrugOrderRecord[]
  private readonly atServer: EncounterTransaction

  constructor(
    private readonly draft: EncounterTransaction,
    private readonly tries: readonly LostTry[],
    private readonly loaded: Partial<EncounterTransaction>,
    read: EncounterTransaction,
    hasArrived: boolean | undefined,
  ) {
    const lost = tries.map(({ draft }) => draft)
    this.atServer = askedAtOnce(read, tries, loaded)
    const posted = {
      orders: lost.flatMap(({ orders = [] }) => orders),
      drugOrders: lost.flatMap(({ drugOrders = [] }) => drugOrders),
      zanvikDiagnoses: lost.flatMap(({ zanvikDiagnoses = [] }) => zanvikDiagnoses),
      disposition: lost.at(-1)?.disposition,
    }
    const courses = new DrugCourses(this.atServer)
    /** A prescription that corrects one of an earlier try bears the same name. */
    const named = (order: DrugOrderRecord) => {
      const isEarlier = (each: DrugOrderRecord) => !changedBy(each) && courses.areOneCourse(each, order)
      const place = changedBy(order) ? -1 : posted.drugOrders.findIndex(isEarlier)
      return place < 0 ? order : { ...order, localUuid: String(place) }
    }
    // Of several tries nobody knows which has arrived, nor of a try in several posts how many of them.
    const isOnePost = tries.length === 1 && tries.every(({ post }) => postedAtOnce(post).rest.length === 0)
    const arrived = arrivedOf(loaded, posted, this.atServer, isOnePost ? hasArrived : undefined)
    this.arrived = { ...arrived, drugOrders: arrived.drugOrders?.map(named) }
    this.drugOrders = draft.drugOrders?.map(named) ?? []
  }

  /** The observations stay as the draft has them. */
  toPost(): EncounterDraft {
    const { arrived, atServer, draft } = this
    const { encounterDateTime, visitUuid } = atServer
    const stops = arrived.drugOrders?.filter(isStop) ?? []
    const drugOrders = [...this.drugOrders.filter(order => !this.arrivedStopOf(order)), ...stops]
    const earlier = this.tries.map(({ draft }) => draft.disposition)
    const disposition = dispositionOfNextTry(draft.disposition, earlier, atServer.disposition)
    const orders = testsOfNextTry(draft.orders ?? [], arrived.orders ?? [], this.loaded.orders ?? [])
    const entered = { drugOrders, orders, disposition }
    const current = { ...draft, ...entered, observations: [], newObservations: [] }
    const rest = unsentPart(mergeLostAnswer(current, arrived, { ...atServer, observations: [] }))
    const unnamed = rest.drugOrders?.map(({ localUuid: _, dateActivated: __, ...order }) => order)
    return { ...rest, drugOrders: unnamed, encounterDateTime, visitUuid }
  }

  /** A drug was revised or stopped, and the screen no longer says so: no save can bring the earlier order back. */
  get leavesDrugChanged(): boolean {
    const named = this.drugOrders.map(changedBy)
    return Boolean(this.arrived.drugOrders?.some(order => changedBy(order) && !named.includes(changedBy(order))))
  }

  /** The stops that have arrived with another day or reason than the screen has now: no save can change a stop. */
  get stopsLeftOtherwise(): DrugOrderRecord[] {
    return this.drugOrders.flatMap(order => {
      const stop = this.arrivedStopOf(order)
      return stop && !sameRecord(termsOf(order), termsOf(stop)) ? [stop] : []
    })
  }

  private arrivedStopOf(order: DrugOrderRecord): DrugOrderRecord | undefined {
    return isStop(order)
      ? this.arrived.drugOrders?.find(each => isStop(each) && changedBy(each) === changedBy(order))
      : undefined
  }
}
