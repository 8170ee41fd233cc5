import { type FocusEvent, useRef } from 'react'
import { afterPress } from '../../ui/afterPress'
import type { ConceptSetTreeNode } from '../tree/treeNode'
import { isValue } from '../tree/values'
import type { FieldNode } from '../values/valueProps'
import { useFormView } from './formView'

/** How the rules hear of a field, and what its row must listen to for that. */
export function useUpdates(node: FieldNode, parent: ConceptSetTreeNode) {
  const { form } = useFormView()
  /** Whether a value stood there when the field was entered. */
  const stood = useRef<boolean | undefined>(undefined)
  const handleUpdate = () => form.observationUpdated(node, parent)
  const handleTyped = () => form.observationTyped(node, parent)
  const handleEntered = () => (stood.current ? handleTyped : handleUpdate)()
  const row = {
    onFocus: () => {
      stood.current ??= 'value' in node && isValue(node.value)
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      // A page that is put away takes the focus along, and brings it back.
      if (currentTarget.contains(relatedTarget) || currentTarget.contains(document.activeElement)) return
      stood.current = undefined
      // What the rules bring up or hide must not move the button that is just being pressed.
      afterPress(() => form.fieldLeft())
    },
  }
  return { updates: { handleUpdate, handleTyped, handleEntered }, row }
}
