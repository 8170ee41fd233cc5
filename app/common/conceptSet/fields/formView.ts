import { createContext, useContext } from 'react'
import type { ConceptSetForm } from '../form/conceptSetForm'
import type { ConceptSetTreeNode } from '../tree/treeNode'

export interface FormView {
  readonly form: ConceptSetForm
  /** A new record opens or closes every group. */
  readonly collapseInnerSections?: { readonly value: boolean }
}

export const FormViewContext = createContext<FormView | null>(null)
export const useFormView = () => useContext(FormViewContext) as FormView

/** The nodes of a long form that wait until its beginning has been drawn. */
export const LaterContext = createContext<ReadonlySet<ConceptSetTreeNode> | null>(null)

/** Where a node is drawn. */
export interface Placed<Node = ConceptSetTreeNode> {
  observation: Node
  /** The group that holds it; for the root, the root itself. */
  parent: ConceptSetTreeNode
  /** Without it the label is only read aloud. */
  showTitle: boolean
  hideAbnormalButton: boolean
  /** A copy of it stands before it in its group. */
  isClone?: boolean
  /** It stands in a group, and no copy of it follows. */
  isLastCopy?: boolean
}
