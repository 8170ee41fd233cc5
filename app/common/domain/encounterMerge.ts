import type { DiagnosisRecord, EncounterTransaction, TestOrderRecord } from '../records/encounter'
import { recordText, sameRecord } from '../util/sameRecord'
import { isStanding, layDiagnosis, layDrugOrder, layObservation, layTestOrder, standingOrderOf, withdrawn } from './encounterLists'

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

const given = (record: unknown) => Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => value !== null && value !== undefined))

/** A save carries only the specimens that are new in it. */
function extensionsOf(stored: EncounterTransaction, saved: EncounterTransaction) {
  const specimens = [stored, saved].flatMap(({ extensions }) => (extensions?.mdrtbSpecimen ?? []) as readonly unknown[])
  return { ...stored.extensions, ...saved.extensions, ...(specimens.length > 0 && { mdrtbSpecimen: specimens }) }
}

/**
 * Lays a new save over the encounter as it is stored: what earlier saves recorded and this one doesn't name stays.
 * A consultation, known by its list of diagnoses, names all unsent test orders: one that is missing there has been withdrawn.
 */
export function mergeSavedEncounter(stored: EncounterTransaction | undefined, saved: EncounterTransaction): EncounterTransaction {
  if (!stored) return saved
  const under = listsOf(stored)
  const isWithdrawn = (order: TestOrderRecord) =>
    saved.zanvikDiagnoses && !order.uuid && isStanding(order) && !saved.orders?.some(({ concept }) => concept.uuid === order.concept.uuid)
  const orders = under.orders.flatMap(order => (isWithdrawn(order) ? withdrawn(order) : [order]))
  return {
    ...stored,
    ...given(saved),
    ...lay({ ...under, orders }, listsOf(saved)),
    context: { ...(stored.context as object), ...given(saved.context) },
    extensions: extensionsOf(stored, saved),
    encounterTypeUuid: saved.encounterTypeUuid,
  } as EncounterTransaction
}

const isUnsentOrder = ({ uuid }: { readonly uuid?: string | null }) => !uuid

/** An edited diagnosis keeps the server's observation but has no date. */
const isUnsentDiagnosis = ({ existingObs, diagnosisDateTime }: DiagnosisRecord) => !existingObs || !diagnosisDateTime

/** What a push sends: everything but the orders and diagnoses that the server has answered and no later save changed. */
export function unsentPart(stored: EncounterTransaction): EncounterTransaction {
  const { zanvikDiagnoses, orders, drugOrders } = stored
  return {
    ...stored,
    ...(zanvikDiagnoses && { zanvikDiagnoses: zanvikDiagnoses.filter(isUnsentDiagnosis) }),
    ...(orders && { orders: orders.filter(isUnsentOrder) }),
    ...(drugOrders && { drugOrders: drugOrders.filter(isUnsentOrder) }),
  }
}

function without<T>(entries: readonly T[], known: readonly T[]): readonly T[] {
  const texts = new Set(known.map(recordText))
  return entries.filter(entry => !texts.has(recordText(entry)))
}

/** Test orders that were sent and then withdrawn, as orders to stop what the server has made of them. */
function withdrawnMeanwhile(current: Lists, sent: Lists, answered: readonly TestOrderRecord[]): readonly TestOrderRecord[] {
  return sent.orders
    .filter(order => isUnsentOrder(order) && isStanding(order) && !standingOrderOf(current.orders, order) && standingOrderOf(answered, order))
    .map(order => ({ ...order, action: 'DISCONTINUE' }))
}

/**
 * Lays the server's answer into the encounter as it is stored now. `sent` is the record that the push read, whole or as `unsentPart` gave it:
 * whatever differs from it was saved while the post was on its way, and stays to be sent, tied to what the server has made of the earlier state.
 */
export function mergeServerAnswer(current: EncounterTransaction, sent: EncounterTransaction, answer: EncounterTransaction): EncounterTransaction {
  if (sameRecord(unsentPart(current), unsentPart(sent))) return answer
  const [now, then, under] = [listsOf(unsentPart(current)), listsOf(sent), listsOf(answer)]
  const later = {
    observations: without(now.observations, then.observations),
    zanvikDiagnoses: without(now.zanvikDiagnoses, then.zanvikDiagnoses),
    orders: without(now.orders, then.orders),
    drugOrders: without(now.drugOrders, then.drugOrders),
  }
  const merged = lay(under, later)
  const changed = Object.entries(current).filter(([field, value]) => !(field in now) && !sameRecord(value, sent[field]))
  return {
    ...answer,
    ...Object.fromEntries(changed),
    ...merged,
    encounterTypeUuid: current.encounterTypeUuid,
    orders: withdrawnMeanwhile(now, then, merged.orders).reduce(layTestOrder, merged.orders),
  }
}
