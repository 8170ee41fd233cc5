import type { EncounterTransaction, ObservationFates } from '../records/encounter'
import { sameRecord, without } from '../util/sameRecord'
import {
  diagnosesSince,
  isUnsentDiagnosis,
  layDiagnosis,
  underPresentNames,
  withDiagnosisFates,
} from './merge/diagnoses'
import { dispositionSince, layDisposition, unsentDisposition, withSentDisposition } from './merge/disposition'
import { withKnownNames, withPresentNames, withSavedSince } from './merge/drugs/drugAnswers'
import { DrugCourses } from './merge/drugs/drugCourses'
import { withLocalUuids } from './merge/drugs/drugOrderMerge'
import { saveDrugOrders } from './merge/drugs/drugRules'
import { withPresentTimes } from './merge/drugs/presentTimes'
import { layObservation } from './merge/observations/layObservation'
import { withoutHusks, withoutVoided } from './merge/observations/observationContent'
import { fatesOf, underPresentUuids } from './merge/observations/observationFates'
import { SaveRefusal } from './merge/saveRefusal'
import { layTestOrder, testOrdersSince, withdrawingEach } from './merge/testOrders'

type Lists = Required<Pick<EncounterTransaction, 'observations' | 'zanvikDiagnoses' | 'orders' | 'drugOrders'>>

const listsOf = (record: EncounterTransaction): Lists => ({
  observations: record.observations ?? [],
  zanvikDiagnoses: record.zanvikDiagnoses ?? [],
  orders: record.orders ?? [],
  drugOrders: record.drugOrders ?? [],
})

const withFates = (record: EncounterTransaction, observationFates: ObservationFates): EncounterTransaction =>
  Object.keys(observationFates).length > 0 ? { ...record, observationFates } : record

/** The fields of a record that say something. */
const given = (record: object | null | undefined) =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => value !== null && value !== undefined))

const isUnsentOrder = ({ uuid }: { readonly uuid?: string | null }) => !uuid

/** A save carries only the specimens that are new in it. */
function extensionsOf(stored: EncounterTransaction, saved: EncounterTransaction) {
  const known = stored.extensions?.mdrtbSpecimen ?? []
  const mdrtbSpecimen = [...known, ...without(saved.extensions?.mdrtbSpecimen ?? [], known)]
  return { ...stored.extensions, ...saved.extensions, mdrtbSpecimen }
}

/** Even a first save may take back an order, which then was never there. */
function firstSave(saved: EncounterTransaction): EncounterTransaction {
  const { orders, disposition } = saved
  const sentOrders = orders?.filter(order => !isUnsentOrder(order)) ?? []
  return {
    ...saved,
    ...(orders && { orders: orders.filter(isUnsentOrder).reduce<Lists['orders']>(layTestOrder, sentOrders) }),
    ...(disposition && { disposition: layDisposition(null, disposition) }),
  }
}

function laterSave(stored: EncounterTransaction, saved: EncounterTransaction): EncounterTransaction {
  const [before, entries] = [listsOf(stored), listsOf(saved)]
  const { observations, fates } = underPresentUuids(entries.observations, before.observations, stored.observationFates)
  const zanvikDiagnoses = underPresentNames(entries.zanvikDiagnoses, stored.observationFates)
  const merged = {
    ...stored,
    ...given(saved),
    observations: observations.reduce(layObservation, before.observations),
    zanvikDiagnoses: zanvikDiagnoses.reduce(layDiagnosis, before.zanvikDiagnoses),
    orders: withdrawingEach(before.orders, entries.orders).reduce(layTestOrder, before.orders),
    drugOrders: before.drugOrders,
    ...(saved.disposition && { disposition: layDisposition(stored.disposition, saved.disposition) }),
    context: { ...stored.context, ...given(saved.context) },
    extensions: extensionsOf(stored, saved),
    encounterTypeUuid: saved.encounterTypeUuid,
    newObservations: [...(stored.newObservations ?? []), ...(saved.newObservations ?? [])],
  }
  return withFates(merged, fates)
}

/**
 * Lays a new save over the encounter as it is stored: what earlier saves recorded and this one doesn't name stays.
 * Laying the same save twice changes nothing. Throws a `SaveRefusal` for what would not take effect, and for what the
 * server would never take, as far as the patient's other `encounters` tell.
 */
export function mergeSavedEncounter(
  stored: EncounterTransaction | undefined,
  saved: EncounterTransaction,
  encounters: readonly EncounterTransaction[] = [],
): EncounterTransaction {
  if (stored && stored.patientUuid !== saved.patientUuid) throw new SaveRefusal('anotherPatient')
  const merged = stored ? laterSave(stored, saved) : firstSave(saved)
  if (!merged.drugOrders) return merged
  const others = encounters.filter(({ encounterUuid }) => encounterUuid !== merged.encounterUuid)
  // The screen has shown each order at the time that it has by now.
  const [present, ...presentOthers] = withPresentTimes([{ ...merged, drugOrders: stored?.drugOrders }, ...others])
  const courses = new DrugCourses(merged, presentOthers)
  return { ...merged, drugOrders: saveDrugOrders(present?.drugOrders ?? [], saved.drugOrders ?? [], courses) }
}

/**
 * What a push sends: everything but the orders, the diagnoses and the disposition that the server has answered and no
 * later save changed.
 */
export function unsentPart({
  observationFates: _,
  newObservations: __,
  ...stored
}: EncounterTransaction): EncounterTransaction {
  const { disposition, observations } = stored
  const { zanvikDiagnoses, orders, drugOrders } = listsOf(stored)
  return {
    ...stored,
    ...(observations && { observations: withoutHusks(observations) }),
    ...(disposition && { disposition: unsentDisposition(disposition) }),
    zanvikDiagnoses: zanvikDiagnoses.filter(isUnsentDiagnosis),
    orders: orders.filter(isUnsentOrder),
    drugOrders: drugOrders.filter(isUnsentOrder),
  }
}

/** What a device keeps of a record that it has read with all that is voided in it. */
export const asShown = (read: EncounterTransaction): EncounterTransaction =>
  withSentDisposition({ ...read, observations: withoutVoided(read.observations) })

const withOwnNames = (
  answer: EncounterTransaction,
  known: Lists['drugOrders'] = [],
  posted?: Lists['drugOrders'],
): EncounterTransaction => ({
  ...answer,
  drugOrders: withKnownNames(answer.drugOrders ?? [], known, new DrugCourses(answer), posted),
})

/** A download takes the place of the stored encounter, of which a screen may still be open. */
export function mergeDownload(stored: EncounterTransaction | undefined, downloaded: EncounterTransaction) {
  const fates = { ...fatesOf(stored?.observations, downloaded.observations), ...stored?.observationFates }
  return withFates(
    withOwnNames(asShown(downloaded), stored?.drugOrders),
    withDiagnosisFates(fates, stored?.zanvikDiagnoses, downloaded.zanvikDiagnoses),
  )
}

/**
 * Lays the server's answer into the encounter as it is stored now. `sent` is the record that the push read, whole or as
 * `unsentPart` gave it: whatever differs from it was saved while the post was on its way, and stays to be sent, tied to
 * what the server has made of the earlier state, which `newFates` tell.
 */
export function mergeServerAnswer(
  current: EncounterTransaction,
  sent: EncounterTransaction,
  read: EncounterTransaction,
  newFates = fatesOf(sent.observations, read.observations, current.observations),
): EncounterTransaction {
  const { observationFates, disposition, ...record } = current
  const diagnosesBefore = [current, sent].flatMap(each => each.zanvikDiagnoses ?? [])
  const knownFates = withDiagnosisFates(observationFates, diagnosesBefore, read.zanvikDiagnoses)
  const courses = new DrugCourses(current)
  const [posted, now] = [listsOf(unsentPart(sent)), listsOf(unsentPart(current))]
  const postedDrugs = withPresentNames(posted.drugOrders, now.drugOrders, courses)
  const answer = withOwnNames(withSentDisposition(read), current.drugOrders, postedDrugs)
  if (sameRecord(unsentPart(current), unsentPart(sent))) return withFates(answer, { ...newFates, ...knownFates })
  const atServer = listsOf(answer)
  const since = without(now.observations, posted.observations)
  const { observations, fates } = underPresentUuids(since, atServer.observations, newFates)
  const drugOrders = withSavedSince(atServer.drugOrders, postedDrugs, now.drugOrders)
  const lists = {
    observations: observations.reduce(layObservation, atServer.observations),
    zanvikDiagnoses: diagnosesSince(posted.zanvikDiagnoses, now.zanvikDiagnoses, atServer.zanvikDiagnoses, knownFates),
    orders: testOrdersSince(posted.orders, now.orders, atServer.orders),
    drugOrders: withLocalUuids(atServer.drugOrders, drugOrders, courses),
  }
  const changedFields = Object.entries(record).filter(
    ([field, value]) => !(field in lists) && !sameRecord(value, sent[field]),
  )
  const newDisposition = dispositionSince(sent.disposition, disposition, answer.disposition)
  const merged = {
    ...answer,
    ...Object.fromEntries(changedFields),
    ...lists,
    ...(newDisposition && { disposition: newDisposition }),
    encounterTypeUuid: current.encounterTypeUuid,
    newObservations: current.newObservations?.filter(uuid => !sent.newObservations?.includes(uuid)),
  }
  return withFates(merged, { ...fates, ...knownFates })
}
