import type { ObservationSource } from '../../domain/observationFilter'
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import type { ConceptRecord } from '../../records/metadata'
import { recordNames } from '../../util/constants/constants'
import { groupBy } from '../../util/groupBy'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import { BooleanObservation } from './booleanObservation'
import { MultiSelectObservations } from './multiSelectObservation'
import { mapped } from './nodeState'
import { Observation } from './observation'
import { ObservationNode } from './observationNode'
import { TabularObservations } from './tabularObservations'
import { type ConceptSetNodeRecord, type ConceptSetTreeNode, isRow, isTreeNode, type SavedNode } from './treeNode'

type Entry = ObservationSource | null | undefined

/** The entry of a host's list that a form of this concept edits. A device keeps what was voided; no form shows it. */
export const entryFor = <T extends Entry>(observations: readonly T[], conceptUuid: string): T | undefined =>
  observations.find(entry => {
    const { concept, voided } = (entry ?? {}) as Partial<ObservationRecord>
    return concept?.uuid === conceptUuid && !voided
  })

/**
 * Saved copies stand last first, and empty ones fill up to the configured number. In a group that was saved these were
 * left empty or cleared: their default value must not come back.
 */
function mapMembers(
  concepts: readonly ConceptRecord[],
  saved: readonly ObservationRecord[] | undefined,
  config: ConceptSetUi,
) {
  const byConcept = groupBy(saved ?? [], ({ concept }) => concept.uuid)
  return concepts.flatMap(concept => {
    const own = byConcept.get(concept.uuid)?.toReversed() ?? []
    const length = Math.max(own.length, config[concept.name.name]?.multiple || 1)
    const leftEmpty = saved && { concept: mapped(concept), value: undefined }
    return Array.from({ length }, (_, index) => mapObservation(concept, own[index] ?? leftEmpty, config))
  })
}

/** Each table stands right after its rows. */
function mapTabularObs(record: ConceptSetNodeRecord, config: ConceptSetUi): void {
  const { groupMembers } = record
  const tabular = groupMembers.filter(isRow)
  for (const group of tabular) group.hidden = true
  for (const groups of groupBy(tabular, ({ concept }) => concept.name).values()) {
    const last = groupMembers.indexOf(groups.at(-1) as Observation)
    groupMembers.splice(last + 1, 0, new TabularObservations(groups, record, config))
  }
}

function mapObservation(
  definition: ConceptRecord,
  saved: ObservationRecord | undefined,
  config: ConceptSetUi,
): SavedNode {
  const concept = mapped(definition)
  const listed = (concept.set && definition.setMembers) || []
  const savedMembers = saved && (saved.groupMembers ?? []).filter(member => member?.concept && !member.voided)
  const groupMembers: ConceptSetTreeNode[] = concept.set ? mapMembers(listed, savedMembers, config) : []
  const unlisted = savedMembers?.filter(member => !listed.some(({ uuid }) => uuid === member.concept.uuid))
  const record = { concept, groupMembers, unlisted }
  if (concept.conceptClass === recordNames.conceptDetailsClassName) return new ObservationNode(record, saved, config)
  if (concept.dataType === 'Boolean') return new BooleanObservation(new Observation(record, saved, config), config)
  if (!concept.set) return new Observation(record, saved, config)
  const group = { ...record, groupMembers: list(groupMembers) }
  new MultiSelectObservations(config).map(group.groupMembers)
  mapTabularObs(group, config)
  return new Observation(group, saved, config)
}

/**
 * Turns a set and what was saved of it into the tree that a form edits. A tree that is among the observations already is
 * answered as it is, with all that was entered.
 */
export function treeOf(
  observations: readonly Entry[],
  rootConcept: ConceptRecord,
  config: ConceptSetUi = {},
): SavedNode {
  const saved = entryFor(observations, rootConcept.uuid) ?? undefined
  return isTreeNode(saved) ? saved : mapObservation(rootConcept, saved as ObservationRecord | undefined, config)
}
