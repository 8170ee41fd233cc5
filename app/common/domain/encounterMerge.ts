import type { DiagnosisRecord, DispositionRecord, EncounterTransaction, TestOrderRecord } from '../records/encounter'
import { recordText, sameRecord } from '../util/sameRecord'
import {
  isStanding,
  layDiagnosis,
  layDrugOrder,
  layObservation,
  layTestOrder,
  standingOrderOf,
  withdrawalOf,
} from './encounterLists'

type Lists = Required<Pick<EncounterTransaction, 'observations' | 'zanvikDiagnoses' | 'orders' | 'drugOrders'>>

const listsOf = (record: EncounterTransaction): Lists => ({
  observations: record.observations ?? [],
  zanvikDiagnoses: record.zanvikDiagnoses ?? [],
  orders: record.orders ?? [],
  drugOrders: record.drugOrders ?? [],
})

const lay = (under: Lists, over: Lists): Lists => ({
  observations: over.observations.reduce(layObservation, under.observations),
  zanvikDiagnoses: over.zanvikDiagnoses.reduce(layDiagnosis, under.zanvikDiagnoses),
  orders: over.orders.reduce(layTestOrder, under.orders),
  drugOrders: over.drugOrders.reduce(layDrugOrder, under.drugOrders),
})

/** The fields of a record that say something. */
const given = (record: object | null | undefined) =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => value !== null && value !== undefined))

function without<T>(entries: readonly T[], known: readonly T[]): readonly T[] {
  const texts = new Set(known.map(recordText))
  return entries.filter(entry => !texts.has(recordText(entry)))
}

const isUnsentOrder = ({ uuid }: { readonly uuid?: string | null }) => !uuid

/** An edited diagnosis keeps the server's observation but has no date. */
const isUnsentDiagnosis = ({ existingObs, diagnosisDateTime }: DiagnosisRecord) => !existingObs || !diagnosisDateTime

/** Withdrawals of the unsent test orders in `before` that `after` no longer has. */
function withdrawals(
  before: readonly TestOrderRecord[],
  after: readonly TestOrderRecord[],
): readonly TestOrderRecord[] {
  return before
    .filter(order => isUnsentOrder(order) && isStanding(order) && !standingOrderOf(after, order))
    .map(withdrawalOf)
}

/**
 * A screen that was opened before the server answered names the note as a new one, which the server would keep beside
 * the first.
 */
function withKnownNotes(newer: DispositionRecord, old: DispositionRecord | null | undefined): DispositionRecord {
  const additionalObs = newer.additionalObs?.map(note => {
    const known = old?.additionalObs?.find(({ concept, voided }) => !voided && concept.uuid === note.concept.uuid)
    return note.uuid || !known?.uuid ? note : { ...note, uuid: known.uuid }
  })
  return additionalObs ? { ...newer, additionalObs } : newer
}

/** A save carries only the specimens that are new in it. */
function extensionsOf(stored: EncounterTransaction, saved: EncounterTransaction) {
  const known = stored.extensions?.mdrtbSpecimen ?? []
  const specimens = [...known, ...without(saved.extensions?.mdrtbSpecimen ?? [], known)]
  return { ...stored.extensions, ...saved.extensions, ...(specimens.length > 0 && { mdrtbSpecimen: specimens }) }
}

/**
 * Lays a new save over the encounter as it is stored: what earlier saves recorded and this one doesn't name stays.
 * Laying the same save twice changes nothing.
 * A consultation, known by its list of diagnoses, names all unsent test orders: one that is missing there has been
 * withdrawn.
 */
export function mergeSavedEncounter(
  stored: EncounterTransaction | undefined,
  saved: EncounterTransaction,
): EncounterTransaction {
  if (!stored) return saved
  const [under, over] = [listsOf(stored), listsOf(saved)]
  const withdrawn = saved.zanvikDiagnoses ? withdrawals(under.orders, over.orders) : []
  return {
    ...stored,
    ...given(saved),
    ...lay(under, { ...over, orders: [...withdrawn, ...over.orders] }),
    ...(saved.disposition && { disposition: withKnownNotes(saved.disposition, stored.disposition) }),
    context: { ...stored.context, ...given(saved.context) },
    extensions: extensionsOf(stored, saved),
    encounterTypeUuid: saved.encounterTypeUuid,
  }
}

/**
 * What a push sends: everything but the orders and diagnoses that the server has answered and no later save changed.
 */
export function unsentPart(stored: EncounterTransaction): EncounterTransaction {
  const { zanvikDiagnoses, orders, drugOrders } = stored
  return {
    ...stored,
    ...(zanvikDiagnoses && { zanvikDiagnoses: zanvikDiagnoses.filter(isUnsentDiagnosis) }),
    ...(orders && { orders: orders.filter(isUnsentOrder) }),
    ...(drugOrders && { drugOrders: drugOrders.filter(isUnsentOrder) }),
  }
}

/**
 * Lays the server's answer into the encounter as it is stored now. `sent` is the record that the push read, whole or as
 * `unsentPart` gave it:
 * whatever differs from it was saved while the post was on its way, and stays to be sent, tied to what the server has
 * made of the earlier state.
 */
export function mergeServerAnswer(
  current: EncounterTransaction,
  sent: EncounterTransaction,
  answer: EncounterTransaction,
): EncounterTransaction {
  if (sameRecord(unsentPart(current), unsentPart(sent))) return answer
  const [now, then] = [listsOf(unsentPart(current)), listsOf(sent)]
  const savedSince = {
    observations: without(now.observations, then.observations),
    zanvikDiagnoses: without(now.zanvikDiagnoses, then.zanvikDiagnoses),
    orders: [...withdrawals(then.orders, now.orders), ...without(now.orders, then.orders)],
    drugOrders: without(now.drugOrders, then.drugOrders),
  }
  const changedFields = Object.entries(current).filter(
    ([field, value]) => !(field in now) && !sameRecord(value, sent[field]),
  )
  const disposition = sameRecord(current.disposition, sent.disposition) ? undefined : current.disposition
  return {
    ...answer,
    ...Object.fromEntries(changedFields),
    ...lay(listsOf(answer), savedSince),
    ...(disposition && { disposition: withKnownNotes(disposition, answer.disposition) }),
    encounterTypeUuid: current.encounterTypeUuid,
  }
}
