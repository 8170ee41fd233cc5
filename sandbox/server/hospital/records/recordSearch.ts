import { foldConceptDetails } from '../../../../app/common/domain/conceptDetails'
import type { NamedRecord } from '../../../../app/common/records/common'
import type { EncounterTransaction, ObservationRecord } from '../../../../app/common/records/encounter'
import type { Hospital } from '../hospital'
import { latestFirst } from './encounters'
import { withoutVoided } from './findings'

export interface EncounterScope {
  readonly patientUuid?: string
  readonly visitUuids?: readonly string[]
  readonly encounterUuid?: string
  /** Only what was recorded for this enrolment. */
  readonly patientProgramUuid?: string
  /** The latest visits only, as many as this. */
  readonly numberOfVisits?: number
}

/** The encounters that a request is about, the latest first. */
export function encountersIn(
  { encounters, enrolments, visits }: Hospital,
  { patientUuid = '', visitUuids = [], encounterUuid, numberOfVisits, patientProgramUuid }: EncounterScope,
): EncounterTransaction[] {
  if (encounterUuid) return [encounters.find(encounterUuid)].filter(found => found !== undefined)
  const enrolment = enrolments.find(patientProgramUuid ?? '')
  if (enrolment && !visitUuids.length)
    return encounters.of(enrolment.patient.uuid).filter(({ context }) => context?.patientProgramUuid === enrolment.uuid)
  if (visitUuids.length) {
    const listed = visitUuids.flatMap(uuid => (visits.find(uuid)?.encounters ?? []) as { uuid: string }[])
    return listed.flatMap(({ uuid }) => encounters.find(uuid) ?? []).sort(latestFirst)
  }
  const latest = visits.of(patientUuid).slice(0, numberOfVisits || undefined)
  return encounters.of(patientUuid).filter(({ visitUuid }) => latest.some(({ uuid }) => uuid === visitUuid))
}

const nameOf = ({ concept }: ObservationRecord) => String(concept.name)

/** All observations at any depth, each group before its members. */
export const everyObservation = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  observations.flatMap(entry => [entry, ...everyObservation(entry.groupMembers ?? [])])

const numberOf = (uuid = '') => Number.parseInt(uuid.slice(0, 8), 16)

/** The plain resource has another name for the time than an encounter transaction. */
export const obsResource = (observation: ObservationRecord): ObservationRecord => ({
  ...observation,
  id: numberOf(observation.uuid),
  obsDatetime: observation.observationDateTime,
  groupMembers: observation.groupMembers?.map(obsResource),
})

const providerResource = ({ uuid, name }: NamedRecord) => ({
  provider: { uuid, display: name, name, person: { display: name, preferredName: { display: name } } },
})

/** An encounter as a plain resource, without its visit. */
export const encounterResource = (encounter: EncounterTransaction) => ({
  uuid: encounter.encounterUuid,
  display: encounter.encounterType,
  encounterDatetime: encounter.encounterDateTime,
  encounterType: { uuid: encounter.encounterTypeUuid, display: encounter.encounterType },
  encounterProviders: encounter.providers?.map(providerResource) ?? [],
  orders: [...(encounter.orders ?? []), ...(encounter.drugOrders ?? [])].map(order => ({
    orderType: null,
    voided: false,
    ...order,
  })),
  obs: withoutVoided(encounter.observations ?? []).map(obsResource),
  voided: false,
})

export const inItsVisit = ({ visits }: Hospital, encounter: EncounterTransaction) => ({
  ...encounterResource(encounter),
  visit: visits.find(encounter.visitUuid ?? '') ?? null,
})

export const leavesOf = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  everyObservation(observations).filter(({ groupMembers }) => !groupMembers?.length)

/** For reading, the server makes one observation of a value and its companions. */
export function folded(observations: readonly ObservationRecord[]): ObservationRecord[] {
  const groupMembers = withoutVoided(observations)
  foldConceptDetails({ concept: { uuid: '' }, groupMembers })
  return groupMembers
}

/** The database of a real server tells no capitals from small letters. */
const isNamed = (names: readonly string[], name: string) =>
  names.some(wanted => wanted.toLowerCase() === name.toLowerCase())

/** The observations of the named concepts, taken from any depth; of all concepts without names. */
export function observationsOf(
  encounters: readonly EncounterTransaction[],
  conceptNames: readonly string[],
  scope?: string,
): ObservationRecord[] {
  const standing = encounters.flatMap(({ observations = [] }) => folded(observations))
  const found = conceptNames.length
    ? everyObservation(standing).filter(entry => isNamed(conceptNames, nameOf(entry)))
    : standing
  if (scope !== 'latest' && scope !== 'initial') return found
  const ordered = scope === 'latest' ? found : [...found].reverse()
  const chosen = new Map<string, unknown>()
  for (const entry of ordered) if (!chosen.has(nameOf(entry))) chosen.set(nameOf(entry), entry.encounterUuid)
  return found.filter(entry => chosen.get(nameOf(entry)) === entry.encounterUuid)
}

const headerOf = ({ concept, lowNormal = concept.lowNormal, hiNormal = concept.hiNormal }: ObservationRecord) => ({
  ...concept,
  lowNormal,
  hiNormal,
})

/** Observations of one set as a table: a row for each time it was filled in, a column for each of its members. */
export function flowSheet(groups: readonly ObservationRecord[], conceptNames: readonly string[]) {
  const rows = groups.map(group => {
    const fields = leavesOf(group.groupMembers ?? [])
    const shown = conceptNames.length ? fields.filter(field => conceptNames.includes(nameOf(field))) : fields
    return shown.map(field => ({ ...field, obsGroupUuid: group.uuid }))
  })
  const headers = new Map<string, NamedRecord>(rows.flat().map(field => [nameOf(field), headerOf(field)]))
  const columnsOf = (fields: readonly ObservationRecord[]) =>
    Object.fromEntries([...headers.keys()].map(name => [name, fields.filter(field => nameOf(field) === name)]))
  return { headers: [...headers.values()], rows: rows.map(fields => ({ columns: columnsOf(fields) })) }
}
