import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import { isDetails, type SavedNode } from '../tree/treeNode'

export type FieldNode = SavedNode | MultiSelectObservation

/** What a field hands to its control. The control reads the node whenever it draws: a rule may clear it at any time. */
export interface ValueProps<Node = SavedNode> {
  node: Node
  /** Marks the control as wrong, abnormal or worked out. */
  className: string | undefined
  isIllegal: boolean
  /** Lets the rules know of a change. */
  handleUpdate: () => void
  /** Lets them know once the field is left. */
  handleTyped: () => void
  /** Shows at once what follows from the value, and clears nothing for it before the field is left. */
  handleStepped: () => void
  /** The same as `handleTyped`, but a first value shows at once what follows from it: that may be the next field. */
  handleEntered: () => void
}

/** The node that holds a field's value as it was entered. */
export const holderOf = <Node extends FieldNode>(node: Node) =>
  (isDetails(node) ? node.primaryObs : node) as Exclude<Node, { isObservationNode: true }>

export const writeTo = (node: SavedNode, tell: () => void) => (value: unknown) => {
  node.value = value
  tell()
}
