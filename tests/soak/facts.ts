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
import { differing, partsOf, partsOfPerson } from './parts'

export interface Fact {
  /** What it is about, such as one medicine of one patient. */
  readonly subject: string
  /** The number of the change that it shows. */
  readonly change: number
  /** The server would make a new record of it, each time that it is sent. */
  readonly isNew?: boolean
  /** What it holds beside the number and this change has not written. */
  readonly foreign?: readonly string[]
}

export type Kind = 'name' | 'observation' | 'diagnosis' | 'drug' | 'test'
type Order = TestOrderRecord | DrugOrderRecord

export const subjectOf = (patientUuid: string, kind: Kind, what = '') => `${patientUuid} ${kind} ${what}`.trim()

export const noteOf = (change: number) => `Change ${change}`
/** Of a change that has written everything that `partsOf` names. */
export const fullNoteOf = (change: number) => `Full change ${change}`
export const newcomerOf = (change: number) => `Newcomer${change}th`

/** The change that a note or a number shows: one, or none. */
export function changesIn(shown: unknown): number[] {
  const [, change] = /^(?:Change |Full change )?(\d+)$/.exec(String(shown)) ?? []
  return change ? [Number(change)] : []
}

type Parts = Readonly<Record<string, unknown>>

/** `record` is where the parts of the change stand. */
function factOf(
  [patientUuid, kind, what]: Parameters<typeof subjectOf>,
  shown: unknown,
  record: Parts,
  isNew = false,
): Fact[] {
  const parts = String(shown).startsWith('Full') && kind !== 'test' ? partsOf[kind] : () => ({})
  return changesIn(shown).map(change => ({
    subject: subjectOf(patientUuid, kind, what),
    change,
    isNew,
    foreign: differing(parts(change), record),
  }))
}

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
  patient ? factOf([patient.uuid, 'name'], patient.person.names?.[0]?.middleName, partsOfPerson(patient.person)) : []

export function factsOfEncounter({
  patientUuid,
  observations,
  zanvikDiagnoses,
  drugOrders,
  orders,
}: EncounterTransaction): Fact[] {
  return [
    ...leavesOf(observations).flatMap(each =>
      factOf([patientUuid, 'observation', each.concept.uuid], each.value, each),
    ),
    ...unvoided(zanvikDiagnoses).flatMap(each =>
      factOf(
        [patientUuid, 'diagnosis', diagnosisKey(each)],
        each.comments || each.freeTextAnswer,
        each,
        !each.existingObs,
      ),
    ),
    ...standing(drugOrders).flatMap(each =>
      factOf(
        [patientUuid, 'drug', drugKey(each)],
        each.commentToFulfiller || each.dosingInstructions?.dose,
        each,
        !each.uuid,
      ),
    ),
    ...standing(orders).flatMap(each =>
      factOf([patientUuid, 'test', each.concept.uuid], each.commentToFulfiller, each, !each.uuid),
    ),
  ]
}

export const factsOfFile = (
  patient: PatientRecord | undefined,
  encounters: readonly EncounterTransaction[],
): Fact[] => [...factsOfPatient(patient), ...encounters.flatMap(factsOfEncounter)]
