import type { DisplayEntry } from '../../domain/obs/observation'
import { type ConceptDisplays, ObservationMapper } from '../../domain/obs/observationMapper'
import type { ObservationRecord } from '../../records/encounter'
import { instantOf } from '../../util/dates/instantOf'
import { groupBy } from '../../util/groupBy'

export const sameName = (a: unknown, b: unknown) => String(a).toLowerCase() === String(b).toLowerCase()

const standing = (records: readonly ObservationRecord[]): ObservationRecord[] =>
  records
    .filter(({ voided }) => !voided)
    .map(record => (record.groupMembers?.length ? { ...record, groupMembers: standing(record.groupMembers) } : record))

/** Without these concepts, on any level, and without the groups that then hold nothing. */
export const leaveOut = (records: readonly ObservationRecord[], names: readonly string[]): ObservationRecord[] =>
  records.flatMap(record => {
    const { concept, groupMembers, value } = record
    if (names.some(name => sameName(name, concept.name))) return []
    if (!groupMembers?.length) return [record]
    const others = leaveOut(groupMembers, names)
    return others.length || (value ?? '') !== '' ? [{ ...record, groupMembers: others }] : []
  })

/**
 * With `latest` or `initial`, of each concept only what its newest or its first encounter holds. A device answers every
 * value, and under "Weight at birth" today's would be taken for it.
 */
export function inScope(records: readonly ObservationRecord[], scope?: string | null): readonly ObservationRecord[] {
  if (scope !== 'latest' && scope !== 'initial') return records
  const timeOf = (record: ObservationRecord) => instantOf(record.encounterDateTime ?? record.observationDateTime)
  return [...groupBy(records, ({ concept }) => concept.name).values()].flatMap(ofConcept => {
    const times = ofConcept.map(timeOf)
    const chosen = scope === 'latest' ? Math.max(...times) : Math.min(...times)
    return ofConcept.filter(record => timeOf(record) === chosen)
  })
}

/** The answers of one question make one entry only within an encounter, and there within one field of a form. */
const foldingKey = ({ encounterUuid, encounterDateTime, formFieldPath }: ObservationRecord) =>
  `${encounterUuid ?? instantOf(encounterDateTime)} ${formFieldPath ?? ''}`

/** What is shown of saved observations: concepts in the order of their first mention, each from old to new. */
export function displayEntries(records: readonly ObservationRecord[], displays: ConceptDisplays): DisplayEntry[] {
  const mapper = new ObservationMapper()
  return [...groupBy(standing(records), ({ concept }) => concept.name).values()].flatMap(ofConcept =>
    [...groupBy(ofConcept, foldingKey).values()]
      .flatMap(together => mapper.map(together, displays))
      .map(entry => ({ entry, time: instantOf(entry.observationDateTime) }))
      .sort((a, b) => a.time - b.time)
      .map(({ entry }) => entry),
  )
}

/** The saved observation that tells where an entry was recorded. */
export const originOf = (entry: ObservationRecord): ObservationRecord =>
  (entry.type === 'multiSelect' && entry.groupMembers?.[0]) || entry
