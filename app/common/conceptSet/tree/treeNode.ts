import type { Concept, ServerConcept } from '../../domain/conceptMapper'
import type { ObservationSource } from '../../domain/observationFilter'
import type { ObservationRecord } from '../../records/encounter'

/** The classes of nodes by their kind. Nodes of all kinds hold each other, so each class enters itself here. */
// biome-ignore lint/suspicious/noEmptyInterface: only an interface can be added to.
export interface NodeKinds {}

/** A node that is saved as one observation. */
export type SavedNode = NodeKinds['plain' | 'details' | 'yesNo']

/** What a form edits. Multi-select and table nodes only arrange their neighbours, which are saved in their place. */
export type ConceptSetTreeNode = SavedNode | NodeKinds['multiSelect' | 'table']

export type ControlType =
  | 'hidden'
  | 'unknown'
  | 'html5InputDataType'
  | 'datetime'
  | 'text'
  | 'buttonselect'
  | 'dropdown'
  | 'autocomplete'
  | 'freeTextAutocomplete'
  | 'autocompleteMultiSelect'
  | 'grid'
  | 'image'
  | 'video'
  | 'tabular'

/** What was recorded of a concept earlier, as it is shown. */
export interface PreviousValue {
  readonly value: unknown
  readonly date: unknown
}

/** Why a node may not be saved. */
export type Problem =
  | 'notANumber'
  | 'notAWholeNumber'
  | 'decimal'
  | 'range'
  | 'rule'
  | 'required'
  | 'date'
  | 'dateTime'
  | 'future'
  | 'unchosen'
  | 'unaccepted'
  | 'awaited'
  | 'duration'
  | 'noteAlone'
  | 'member'

/** What a node is built from. */
export interface ConceptSetNodeRecord {
  readonly concept: Concept
  /** Observed, and shared with the nodes that arrange them: change it in place. */
  readonly groupMembers: ConceptSetTreeNode[]
  /** Saved members that the set no longer lists. They are saved again as they are. */
  readonly unlisted?: readonly ObservationRecord[]
}

export type Answer = ServerConcept | Concept

export const isTreeNode = (source: ObservationSource | null | undefined): source is SavedNode =>
  typeof source?.toRecord === 'function'

export const isSavedNode = (node: ConceptSetTreeNode): node is SavedNode => 'toRecord' in node
export const isDetails = (node: ConceptSetTreeNode): node is NodeKinds['details'] => 'isObservationNode' in node
export const isMultiSelect = (node: ConceptSetTreeNode): node is NodeKinds['multiSelect'] => 'isMultiSelect' in node
export const isTable = (node: ConceptSetTreeNode): node is NodeKinds['table'] => 'isTabularObs' in node
export const isYesNo = (node: ConceptSetTreeNode): node is NodeKinds['yesNo'] => 'isBoolean' in node
export const isPlain = (node: ConceptSetTreeNode): node is NodeKinds['plain'] =>
  'isObservation' in node && !isYesNo(node)

/** An answer to a question that takes several. A multi-select node stands for all of them. */
export const isOneOfSeveral = (node: ConceptSetTreeNode): node is NodeKinds['plain'] =>
  isPlain(node) && Boolean(node.conceptUIConfig.multiSelect) && node.isCoded()

/** A table node stands for all groups of the concept. */
export const isRow = (node: ConceptSetTreeNode): node is NodeKinds['plain'] =>
  isPlain(node) && Boolean(node.conceptUIConfig.isTabular) && node.isGroup()

export const isFile = (node: ConceptSetTreeNode) => isPlain(node) && ['image', 'video'].includes(node.getControlType())

/** A copy or row that was taken away. A voided picture is still there, to be restored. */
export const isRemoved = (node: ConceptSetTreeNode) => node.voided && node.hidden

export const membersOf = (node: ConceptSetTreeNode): readonly ConceptSetTreeNode[] =>
  isTable(node) ? [] : node.groupMembers

export const liveMembersOf = (node: ConceptSetTreeNode) => membersOf(node).filter(member => !member.voided)

/** The members that stand for themselves, and not through a multi-select or table node. */
export const drawnMembersOf = (node: ConceptSetTreeNode) => membersOf(node).filter(member => !member.hidden)

/** All that is below a node, but for what was removed. */
export const nodesBelow = (node: ConceptSetTreeNode): ConceptSetTreeNode[] =>
  membersOf(node)
    .filter(member => !isRemoved(member))
    .flatMap(member => [member, ...nodesBelow(member)])
