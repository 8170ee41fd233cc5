import { useRef } from 'react'
import { whenLeft } from '../../ui/whenLeft'
import type { ConceptSetTreeNode } from '../tree/treeNode'
import { isValue } from '../tree/values'
import type { FieldNode } from '../values/valueProps'
import { useFormView } from './formView'

/**
 * How the rules hear of a field, and what its row must listen to for that. What is typed passes through values that nobody
 * means: a number that is corrected is empty for a moment. If one stood there when the field was entered, the rules wait.
 */
export function useUpdates(node: FieldNode, parent: ConceptSetTreeNode) {
  const { form } = useFormView()
  const stood = useRef<boolean | undefined>(undefined)
  const row = {
    onFocus: () => {
      stood.current ??= 'value' in node && isValue(node.value)
    },
    onBlur: whenLeft(() => {
      stood.current = undefined
      form.fieldLeft()
    }),
  }
  const handleUpdate = () => form.observationUpdated(node, parent)
  const handleTyped = () => form.observationTyped(node, parent)
  const handleStepped = () => form.observationBegun(node, parent)
  const handleEntered = () => (stood.current ? handleTyped : handleStepped)()
  return { updates: { handleUpdate, handleTyped, handleStepped, handleEntered }, row }
}
