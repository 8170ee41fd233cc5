import { useEntry } from '../../ui/useEntry'
import type { ConceptSetTreeNode } from '../tree/treeNode'
import { isValue } from '../tree/values'
import type { FieldNode } from '../values/valueProps'
import { useFormView } from './formView'

/** How the rules hear of a field, and what its row must listen to for that. */
export function useUpdates(node: FieldNode, parent: ConceptSetTreeNode) {
  const { form } = useFormView()
  const { isCorrection, listeners } = useEntry(
    () => 'value' in node && isValue(node.value),
    () => form.fieldLeft(),
  )
  const handleUpdate = () => form.observationUpdated(node, parent)
  const handleTyped = () => form.observationTyped(node, parent)
  const handleEntered = () => (isCorrection() ? handleTyped : handleUpdate)()
  return { updates: { handleUpdate, handleTyped, handleEntered }, row: listeners }
}
