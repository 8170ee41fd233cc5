/**
 * Every change that the soak makes has a number of its own, which it writes into the record: as the value of an
 * observation, the note or text of a diagnosis, the note or dose of an order, the middle name of a patient. So each
 * record tells which change it shows.
 */
import type {
  DiagnosisRecord,
  DrugOrderRecord,
  EncounterTransaction,
  ObservationRecord,
  TestOrderRecord,
} from '../../app/common/records/encounter'
import type { PatientRecord } from '../../app/common/records/patient'

export interface Fact {
  /** What it is about, such as one medicine of one patient. */
  readonly subject: string
  /** The number of the change that it shows. */
  readonly change: number
  /** The server would make a new record of it, each time that it is sent. */
  readonly isNew?: boolean
}

export type Kind = 'name' | 'observation' | 'diagnosis' | 'drug' | 'test'
type Order = TestOrderRecord | DrugOrderRecord

export const subjectOf = (patientUuid: string, kind: Kind, what = '') => `${patientUuid} ${kind} ${what}`.trim()

export const noteOf = (change: number) => `Change ${change}`
export const newcomerOf = (change: number) => `Newcomer${change}th`

/** The change that a note or a number shows: one, or none. */
export function changesIn(shown: unknown): number[] {
  const [, change] = /^(?:Change )?(\d+)$/.exec(String(shown)) ?? []
  return change ? [Number(change)] : []
}

const factOf = (subject: string, shown: unknown, isNew = false): Fact[] =>
  changesIn(shown).map(change => ({ subject, change, isNew }))

export const diagnosisKey = ({ codedAnswer, freeTextAnswer }: DiagnosisRecord) =>
  codedAnswer?.uuid || String(freeTextAnswer)
export const drugKey = ({ drug, drugNonCoded }: DrugOrderRecord) => drug?.uuid ?? String(drugNonCoded)

/** The orders that a screen shows as in force. */
export function standing<T extends Order>(orders: readonly T[] = []): T[] {
  const isReplaced = ({ uuid }: T) => uuid && orders.some(({ previousOrderUuid }) => previousOrderUuid === uuid)
  return orders.filter(
    order => !order.voided && !order.dateStopped && order.action !== 'DISCONTINUE' && !isReplaced(order),
  )
}

export const unvoided = <T extends { readonly voided?: boolean }>(entries?: readonly T[] | null): T[] =>
  entries?.filter(({ voided }) => !voided) ?? []

/** The value of a group only repeats those of its members. */
const leavesOf = (observations?: readonly ObservationRecord[]): ObservationRecord[] =>
  unvoided(observations).flatMap(each => (each.groupMembers?.length ? leavesOf(each.groupMembers) : each))

export const factsOfPatient = (patient: PatientRecord | undefined): Fact[] =>
  patient ? factOf(subjectOf(patient.uuid, 'name'), patient.person.names?.[0]?.middleName) : []

export function factsOfEncounter({
  patientUuid,
  observations,
  zanvikDiagnoses,
  drugOrders,
  orders,
}: EncounterTransaction): Fact[] {
  return [
    ...leavesOf(observations).flatMap(({ concept, value }) =>
      factOf(subjectOf(patientUuid, 'observation', concept.uuid), value),
    ),
    ...unvoided(zanvikDiagnoses).flatMap(each =>
      factOf(
        subjectOf(patientUuid, 'diagnosis', diagnosisKey(each)),
        each.comments || each.freeTextAnswer,
        !each.existingObs,
      ),
    ),
    ...standing(drugOrders).flatMap(each =>
      factOf(
        subjectOf(patientUuid, 'drug', drugKey(each)),
        each.commentToFulfiller || each.dosingInstructions?.dose,
        !each.uuid,
      ),
    ),
    ...standing(orders).flatMap(each =>
      factOf(subjectOf(patientUuid, 'test', each.concept.uuid), each.commentToFulfiller, !each.uuid),
    ),
  ]
}

export const factsOfFile = (
  patient: PatientRecord | undefined,
  encounters: readonly EncounterTransaction[],
): Fact[] => [...factsOfPatient(patient), ...encounters.flatMap(factsOfEncounter)]
