import type {
  DiagnosisRecord,
  EncounterDraft,
  EncounterTransaction,
  ObservationRecord,
  TestOrderRecord,
} from '../records/encounter'
import { isSameDiagnosis } from './merge/diagnoses'
import { everyObservation } from './merge/observations/observationContent'
import { isStanding, standingOrderOf, withdrawingEach } from './merge/testOrders'

/*
 * Two devices with one account may each begin an encounter with a patient before either has sent. From then on both are
 * being written. Screens see them as one, and what they correct goes back to where it was saved.
 */

type Encounters = readonly EncounterTransaction[]

const hasDisposition = ({ disposition }: EncounterTransaction) => Boolean(disposition && !disposition.voided)

/** A test stands once on a screen, also when both have ordered it. */
const withTestsOf = (known: readonly TestOrderRecord[], { orders = [] }: EncounterTransaction) => [
  ...known,
  ...orders.filter(order => !isStanding(order) || !standingOrderOf(known, order)),
]

/** They bear the name of the first, into which all goes that is new. */
export function asOne(first: EncounterTransaction, others: Encounters): EncounterTransaction {
  if (others.length === 0) return first
  const parallel = [first, ...others]
  return {
    ...first,
    observations: parallel.flatMap(({ observations }) => observations ?? []),
    orders: parallel.reduce<readonly TestOrderRecord[]>(withTestsOf, []),
    drugOrders: parallel.flatMap(({ drugOrders }) => drugOrders ?? []),
    zanvikDiagnoses: parallel.flatMap(({ zanvikDiagnoses }) => zanvikDiagnoses ?? []),
    disposition: (parallel.find(hasDisposition) ?? first).disposition,
    parallel,
  }
}

/** Where a save finds what it corrects. */
class Homes {
  private readonly uuids: ReadonlyMap<EncounterTransaction, ReadonlySet<unknown>>

  constructor(private readonly encounters: Encounters) {
    this.uuids = new Map(
      encounters.map(each => [each, new Set(everyObservation(each.observations).map(({ uuid }) => uuid))]),
    )
  }

  ofObservation({ uuid }: ObservationRecord) {
    return this.first(each => Boolean(uuid && this.uuids.get(each)?.has(uuid)))
  }

  ofDiagnosis(diagnosis: DiagnosisRecord) {
    return this.first(({ zanvikDiagnoses }) => zanvikDiagnoses?.some(isSameDiagnosis(diagnosis)))
  }

  /** Who withdraws a test wants it not done at all, whoever has ordered it too. */
  ofTest(order: TestOrderRecord) {
    const ordered = this.encounters.filter(({ orders }) => standingOrderOf(orders ?? [], order))
    return order.action === 'DISCONTINUE' && ordered.length ? ordered : [ordered[0] ?? this.encounters[0]]
  }

  ofDisposition() {
    return this.first(hasDisposition)
  }

  private first(holds: (encounter: EncounterTransaction) => boolean | undefined) {
    return this.encounters.find(holds) ?? this.encounters[0]
  }
}

/** What a save on their common screen has to say of each, in their order. */
export function saidOfEach(save: EncounterDraft, encounters: Encounters): readonly EncounterDraft[] {
  const { disposition, newObservations, observations, orders, patientUuid, zanvikDiagnoses } = save
  const homes = new Homes(encounters)
  return encounters.map((each, at) => {
    const own = observations?.filter(entry => homes.ofObservation(entry) === each) ?? []
    const tests = orders?.filter(order => homes.ofTest(order).includes(each)) ?? []
    const uuids = new Set(everyObservation(own).map(({ uuid }) => uuid))
    return {
      ...(at === 0 ? save : { patientUuid, encounterUuid: each.encounterUuid }),
      observations: own,
      newObservations: newObservations?.filter(uuid => uuids.has(uuid)),
      orders: withdrawingEach(each.orders ?? [], tests),
      zanvikDiagnoses: zanvikDiagnoses?.filter(entry => homes.ofDiagnosis(entry) === each) ?? [],
      disposition: homes.ofDisposition() === each ? disposition : undefined,
    }
  })
}

/** Whether an encounter, or what a save says of it, holds anything else than drug orders. */
export const hasMoreThanDrugs = ({
  disposition,
  extensions,
  observations,
  orders,
  zanvikDiagnoses,
}: EncounterDraft | EncounterTransaction): boolean =>
  Boolean(disposition) || [observations, orders, zanvikDiagnoses, extensions?.mdrtbSpecimen].some(list => list?.length)
